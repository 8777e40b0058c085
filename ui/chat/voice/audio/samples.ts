// Sound as all of voice hands it on: one channel of floats from -1 to 1.

export type Samples = Float32Array<ArrayBuffer>;

export interface Sound {
  samples: Samples;
  /** Samples a second. */
  rate: number;
}

/** The rate that hearing works at, and that recordings are kept in. */
export const HEARING_RATE = 16_000;

const WAV_HEADER_BYTES = 44;

/** A stream of 16-bit samples, handed on as it arrives. */
export async function* pcmChunks(body: ReadableStream<Uint8Array>): AsyncGenerator<Samples> {
  const reader = body.getReader();
  let halfSample = new Uint8Array();
  try {
    for (let read = await reader.read(); !read.done; read = await reader.read()) {
      const bytes = new Uint8Array(halfSample.length + read.value.length);
      bytes.set(halfSample);
      bytes.set(read.value, halfSample.length);
      const count = Math.floor(bytes.length / 2);
      halfSample = bytes.slice(count * 2);
      if (count > 0) yield readFrames(new DataView(bytes.buffer), 0, count, 1);
    }
  } finally {
    // A body that broke off refuses this with the error that is already on its way.
    reader.cancel().catch(() => undefined);
  }
}

function readFrames(view: DataView, offset: number, count: number, channels: number): Samples {
  return new Float32Array(count).map((_, frame) => {
    let sum = 0;
    for (let channel = 0; channel < channels; channel++)
      sum += view.getInt16(offset + 2 * (frame * channels + channel), true);
    return sum / channels / 32768;
  });
}

export function encodeWav(samples: Samples, rate = HEARING_RATE): Blob {
  const size = 2 * samples.length;
  const bytes = new Uint8Array(WAV_HEADER_BYTES + size);
  const view = new DataView(bytes.buffer);
  bytes.set(new TextEncoder().encode('RIFF'));
  view.setUint32(4, 36 + size, true);
  bytes.set(new TextEncoder().encode('WAVEfmt '), 8);
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true); // Plain samples,
  view.setUint16(22, 1, true); // in one channel.
  view.setUint32(24, rate, true);
  view.setUint32(28, rate * 2, true);
  view.setUint16(32, 2, true);
  view.setUint16(34, 16, true);
  bytes.set(new TextEncoder().encode('data'), 36);
  view.setUint32(40, size, true);
  samples.forEach((sample, at) => {
    const held = Math.max(-1, Math.min(1, sample));
    view.setInt16(WAV_HEADER_BYTES + 2 * at, held * (held < 0 ? 32768 : 32767), true);
  });
  return new Blob([bytes], { type: 'audio/wav' });
}

/** Null for anything but a WAV of 16-bit samples. Several channels become one. */
export function decodeWav(file: ArrayBuffer): Sound | null {
  const view = new DataView(file);
  const nameAt = (offset: number) => String.fromCharCode(...new Uint8Array(file, offset, 4));
  if (file.byteLength < WAV_HEADER_BYTES || nameAt(0) !== 'RIFF' || nameAt(8) !== 'WAVE') return null;

  let format = { isPlain: false, channels: 0, rate: 0 };
  for (let offset = 12; offset + 8 <= file.byteLength; ) {
    const start = offset + 8;
    // A file that was streamed names a size that it doesn't have.
    const size = Math.min(view.getUint32(offset + 4, true), file.byteLength - start);
    if (nameAt(offset) === 'fmt ' && size >= 16) {
      format = {
        isPlain: view.getUint16(start, true) === 1 && view.getUint16(start + 14, true) === 16,
        channels: view.getUint16(start + 2, true),
        rate: view.getUint32(start + 4, true),
      };
    }
    if (nameAt(offset) === 'data') {
      const { isPlain, channels, rate } = format;
      if (!isPlain || !channels || !rate) return null;
      return { samples: readFrames(view, start, Math.floor(size / (2 * channels)), channels), rate };
    }
    offset = start + size + (size % 2);
  }
  return null;
}

/** Each new sample is the mean of those it stands for. */
export function resample(samples: Samples, from: number, to = HEARING_RATE): Samples {
  if (from === to) return samples;
  const ratio = from / to;
  return new Float32Array(Math.floor(samples.length / ratio)).map((_, at) => {
    const first = Math.floor(at * ratio);
    const end = Math.min(samples.length, Math.max(first + 1, Math.floor((at + 1) * ratio)));
    let sum = 0;
    for (let each = first; each < end; each++) sum += samples[each] ?? 0;
    return sum / (end - first);
  });
}

/** How loud it is. */
export function rms(samples: Samples): number {
  let sum = 0;
  for (const sample of samples) sum += sample * sample;
  return Math.sqrt(sum / Math.max(1, samples.length));
}

/** A loudness as a meter shows it, from 0 to 1. */
export const shownLevel = (loudness: number): number => Math.min(1, loudness / 0.08);

export function joinSamples(parts: Samples[]): Samples {
  const joined = new Float32Array(parts.reduce((length, part) => length + part.length, 0));
  let offset = 0;
  for (const part of parts) {
    joined.set(part, offset);
    offset += part.length;
  }
  return joined;
}

const LOWEST_PEAK = 4;

/** The heights of the bars that draw a recording, from 4 to 100. */
export function waveformPeaks(samples: Samples, count = 48): number[] {
  if (samples.length === 0) return [];
  const startOf = (bar: number) => Math.floor((bar * samples.length) / count);
  const levels = Array.from({ length: count }, (_, bar) =>
    rms(samples.subarray(startOf(bar), Math.max(startOf(bar) + 1, startOf(bar + 1)))),
  );
  const loudest = Math.max(...levels);
  if (loudest < 0.002) return levels.map(() => LOWEST_PEAK);
  return levels.map((level) => Math.max(LOWEST_PEAK, Math.round((level / loudest) ** 0.6 * 100)));
}
