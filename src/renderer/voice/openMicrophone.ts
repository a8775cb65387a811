import { levelSpeech } from "./levelSpeech.ts";

export type Microphone = { close: () => void };

type Listener = {
  /** Takes about a tenth of a second at a time. */
  onSound: (sound: ReturnType<ReturnType<typeof levelSpeech>>) => void;
  /** The microphone was unplugged, or taken away from the application. */
  onLoss: () => void;
};

/** Asks for the microphone, and listens until it is closed. */
export async function openMicrophone({ onSound, onLoss }: Listener): Promise<Microphone> {
  // All is ready before the microphone is: people speak as soon as they see that it listens. With the longer buffers of
  // "playback" a busy computer drops no sound.
  const context = new AudioContext({ latencyHint: "playback" });
  let tracks: MediaStreamTrack[] = [];
  const close = () => {
    for (const track of tracks) track.stop();
    context.close().catch(() => {});
  };
  try {
    await context.audioWorklet.addModule("/microphoneBlocks.js");
    const stream = await navigator.mediaDevices.getUserMedia({
      audio: { echoCancellation: false, noiseSuppression: false, autoGainControl: true },
    });
    tracks = stream.getTracks();
    const blocks = new AudioWorkletNode(context, "microphone-blocks", {
      channelCount: 1,
      channelCountMode: "explicit",
    });
    const level = levelSpeech(context.sampleRate);
    blocks.port.onmessage = ({ data }) => onSound(level(data));
    for (const track of tracks) track.onended = onLoss;
    // Sound only flows towards an output; the blocks give it nothing to play.
    context.createMediaStreamSource(stream).connect(blocks).connect(context.destination);
  } catch (error) {
    close();
    throw error;
  }
  return { close };
}
