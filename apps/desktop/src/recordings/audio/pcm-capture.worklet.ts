/** Gathers the samples of a stream into blocks. It runs beside the page, where only these few names are known. */

interface Processor {
  readonly port: MessagePort;
}

declare const AudioWorkletProcessor: new () => Processor;
declare function registerProcessor(name: string, processor: new (options: Options) => Processor): void;

interface Options {
  readonly processorOptions: { readonly frames: number; readonly channels: number };
}

class PcmCaptureProcessor extends AudioWorkletProcessor {
  readonly #frames: number;
  readonly #channels: number;
  #block: Float32Array<ArrayBuffer>[] = [];
  #filled = 0;

  constructor({ processorOptions: { frames, channels } }: Options) {
    super();
    this.#frames = frames;
    this.#channels = channels;
    this.#begin();
  }

  /** Called for every 128 samples. The answer keeps it alive. */
  process([input = []]: readonly (readonly Float32Array[])[]): boolean {
    const length = input[0]?.length ?? 0;
    for (let at = 0; at < length;) {
      const part = Math.min(length - at, this.#frames - this.#filled);
      for (const [channel, samples] of this.#block.entries()) {
        // A microphone of one channel is heard on both.
        const from = input[channel] ?? input[0];
        if (from) samples.set(from.subarray(at, at + part), this.#filled);
      }
      this.#filled += part;
      at += part;
      if (this.#filled === this.#frames) this.#send();
    }
    return true;
  }

  #begin(): void {
    this.#block = Array.from({ length: this.#channels }, () => new Float32Array(this.#frames));
    this.#filled = 0;
  }

  #send(): void {
    this.port.postMessage(
      this.#block,
      this.#block.map(({ buffer }) => buffer),
    );
    this.#begin();
  }
}

registerProcessor('quenvarlis-pcm-capture', PcmCaptureProcessor);
