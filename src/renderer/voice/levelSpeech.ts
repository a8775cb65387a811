/** What the recogniser takes, per second. */
const SAMPLE_RATE = 16_000;
/** A block above this level has somebody speaking in it. */
const SPEECH_RMS = 0.008;
const TARGET_RMS = 0.05;
const MIN_GAIN = 0.3;
const MAX_GAIN = 8;
const LEVEL_DECAY = 0.98;
const MIN_LEVEL = 0.0001;

/** Brings one block of sound after the other to the rate and the loudness that the recogniser knows. */
export function levelSpeech(inputRate: number) {
  const step = inputRate / SAMPLE_RATE;
  let level = 0;
  /** Where the next sample lies in the coming block. */
  let position = 0;

  return (block: Float32Array) => {
    const rms = Math.sqrt(block.reduce((sum, sample) => sum + sample * sample, 0) / block.length);
    // It follows a loud word at once and forgets it slowly, so that a pause doesn't turn up the noise.
    level = Math.max(rms, level * LEVEL_DECAY);
    const gain = Math.min(MAX_GAIN, Math.max(MIN_GAIN, TARGET_RMS / Math.max(level, MIN_LEVEL)));

    const samples: number[] = [];
    for (; position + 1 < block.length; position += step) {
      const index = Math.trunc(position);
      const [before = 0, after = 0] = block.subarray(index, index + 2);
      const fraction = position - index;
      samples.push((before * (1 - fraction) + after * fraction) * gain);
    }
    position = Math.max(0, position - block.length);
    return { samples, isSpeech: rms > SPEECH_RMS };
  };
}
