import { vi } from "vitest";
import { type FakeAnswer, type FakeDesktop, installFakeDesktop } from "./fakeDesktop.ts";

/**
 * A window without a browser, for code that speaks and listens: the bridge of `installFakeDesktop`, a loudspeaker whose
 * clock the test sets, and a microphone that hears what the test says. Modules of the window are loaded after it.
 */
export function openFakeWindow(answers: Record<string, FakeAnswer> = {}) {
  vi.resetModules();
  const clock = { seconds: 0 };
  const played: { startAt: number; seconds: number }[] = [];
  const microphone = {
    isOpen: false,
    say: (_block: Float32Array) => {},
  };

  class FakeContext {
    readonly state = "running";
    readonly sampleRate = 16_000;
    readonly destination = {};
    readonly audioWorklet = { addModule: async () => {} };
    get currentTime() {
      return clock.seconds;
    }
    createBuffer = (_channels: number, length: number, rate: number) => ({
      duration: length / rate,
      copyToChannel: () => {},
    });
    createMediaStreamSource = () => ({ connect: (node: unknown) => node });
    async close() {
      // What was still to be heard falls silent.
      played.splice(0, played.length, ...played.filter(({ startAt }) => startAt < clock.seconds));
    }
  }
  class FakeSource {
    readonly #seconds: number;
    constructor(_context: unknown, { buffer }: { buffer: { duration: number } }) {
      this.#seconds = buffer.duration;
    }
    connect() {}
    start(startAt: number) {
      played.push({ startAt, seconds: this.#seconds });
    }
  }
  class FakeWorklet {
    readonly port = {
      set onmessage(hear: (event: { data: Float32Array }) => void) {
        microphone.say = (data) => hear({ data });
      },
    };
    connect() {}
  }
  const track = {
    stop() {
      microphone.isOpen = false;
    },
  };
  const getUserMedia = async () => {
    microphone.isOpen = true;
    return { getTracks: () => [track] };
  };

  const window = {};
  const globals = {
    window,
    location: { hash: "" },
    navigator: { mediaDevices: { getUserMedia } },
    AudioContext: FakeContext,
    AudioBufferSourceNode: FakeSource,
    AudioWorkletNode: FakeWorklet,
  };
  for (const [name, value] of Object.entries(globals)) vi.stubGlobal(name, value);
  installFakeDesktop(answers);
  const { fakeDesktop } = window as { fakeDesktop: FakeDesktop };
  return {
    desktop: fakeDesktop,
    tell: (kind: string, payload: object = {}) => fakeDesktop.emit("onVoiceEvent", { kind, payload }),
    clock,
    played,
    microphone,
  };
}
