import type { Readable, Writable } from "node:stream";
import { DefaultDeserializer, DefaultSerializer } from "node:v8";

/**
 * Messages between two processes. The files in them, as `Uint8Array`, travel behind them in pieces: a large one that is
 * sent or taken in at once would hold up the windows.
 */
export class MessagePipe<Received> {
  readonly #input: Readable;
  readonly #output: Writable;

  constructor(input: Readable, output: Writable) {
    this.#input = input;
    this.#output = output;
    // Whoever reads the messages learns that the other process has ended.
    output.on("error", () => {});
  }

  /** Fulfilled when this message, with all before it, has left the process. */
  send(message: unknown) {
    const writer = new MessageWriter();
    writer.writeHeader();
    writer.writeValue(message);
    const head = writer.releaseBuffer();
    this.#output.write(new Uint8Array(Uint32Array.of(head.length).buffer));
    this.#output.write(head);
    for (const file of writer.files) this.#output.write(file);
    return new Promise<void>((resolve) => this.#output.write("", () => resolve()));
  }

  /** What the other process sends, until it ends. */
  async *messages(): AsyncGenerator<Received, void> {
    const fill = byteReader(this.#input);
    const length = new Uint32Array(1);
    while (await fill(new Uint8Array(length.buffer))) {
      const head = new Uint8Array(length[0] ?? 0);
      if (!(await fill(head))) return;
      const reader = new MessageReader(head);
      reader.readHeader();
      const message = reader.readValue();
      for (const file of reader.files) {
        if (!(await fill(file))) return;
      }
      yield message;
    }
  }
}

/** Leaves the bytes of files out and notes only their lengths. */
class MessageWriter extends DefaultSerializer {
  readonly files: Uint8Array[] = [];

  _writeHostObject(file: Uint8Array) {
    this.writeUint32(file.length);
    this.files.push(file);
  }
}

/** Puts empty files of the right lengths into the message. */
class MessageReader extends DefaultDeserializer {
  readonly files: Uint8Array[] = [];

  _readHostObject() {
    const file = new Uint8Array(this.readUint32());
    this.files.push(file);
    return file;
  }
}

/** Answers a function that fills an array with the next bytes of a stream; false when the stream ends before. */
function byteReader(stream: Readable) {
  const pieces: AsyncIterator<Uint8Array> = stream[Symbol.asyncIterator]();
  let rest = new Uint8Array();
  return async function fill(target: Uint8Array) {
    for (let filled = 0; filled < target.length; ) {
      if (rest.length === 0) {
        const next = await pieces.next().catch(() => null);
        if (!next || next.done) return false;
        rest = new Uint8Array(next.value);
      }
      const piece = rest.subarray(0, target.length - filled);
      target.set(piece, filled);
      filled += piece.length;
      rest = rest.subarray(piece.length);
    }
    return true;
  };
}
