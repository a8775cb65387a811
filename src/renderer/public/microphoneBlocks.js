// Gathers the sound of the microphone into blocks. It runs on the audio thread, so nothing that is said gets lost while
// the page is busy.
const BLOCK_FRAMES = 4096;

registerProcessor(
  "microphone-blocks",
  class extends AudioWorkletProcessor {
    #block = new Float32Array(BLOCK_FRAMES);
    #length = 0;

    process([[channel] = []]) {
      if (!channel) return true;
      this.#block.set(channel, this.#length);
      this.#length += channel.length;
      if (this.#length === BLOCK_FRAMES) {
        this.port.postMessage(this.#block);
        this.#length = 0;
      }
      return true;
    }
  },
);
