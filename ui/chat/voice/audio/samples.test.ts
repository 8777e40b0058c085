/*
 * Pins how samples are read from a stream, written to and read from a WAV, resampled and drawn as
 * peaks. The WAV cases overwrite single header fields of a file encoded on the spot.
 */
import { expect, test } from 'vitest';
import { decodeWav, encodeWav, pcmChunks, resample, waveformPeaks } from './samples.ts';

test('no sample is lost when a stream is cut in the middle of one', async () => {
  // Of these twelve bytes eleven are sent. The cuts at 3 and 9 split a sample, and the last one,
  // 7, lacks its second byte, so five values come out.
  const bytes = new Uint8Array(new Int16Array([16384, -16384, 8192, -32768, 0, 7]).buffer);
  const body = new ReadableStream<Uint8Array>({
    start(stream) {
      for (const [from, to] of [
        [0, 3],
        [3, 8],
        [8, 9],
        [9, 11],
      ])
        stream.enqueue(bytes.slice(from, to));
      stream.close();
    },
  });
  const samples: number[] = [];
  for await (const chunk of pcmChunks(body)) samples.push(...chunk);
  expect(samples).toEqual([0.5, -0.5, 0.25, -1, 0]);
});

test('a WAV holds its samples within their range', async () => {
  const wav = await encodeWav(new Float32Array([1, -1, -0.5, 2])).arrayBuffer();
  // The samples follow 44 bytes of header; 2 is clamped to the same 32767 as 1.
  expect([...new Int16Array(wav, 44)]).toEqual([32767, -32768, -16384, 32767]);
});

// With a channel count of 2 at offset 22, both samples form one frame and are averaged: (-0.5 -
// 0.25) / 2 = -0.375.
test.each([
  ['as it was written', 0, 0x4952, [-0.5, -0.25]],
  ['in two channels', 22, 2, [-0.375]],
  ['with the size of a stream', 42, 0xffff, [-0.5, -0.25]],
  ['of 8 bits', 34, 8, null],
  ['of floats', 20, 3, null],
])('reading a WAV %s', async (_, offset, value, samples) => {
  const wav = await encodeWav(new Float32Array([-0.5, -0.25])).arrayBuffer();
  new DataView(wav).setUint16(offset, value, true);
  expect(decodeWav(wav)).toEqual(samples && { samples: new Float32Array(samples), rate: 16_000 });
});

test('fewer samples are means, and silence draws flat', () => {
  // From 48,000 to 16,000 each three samples become their mean, and the seventh, left over, is
  // dropped.
  expect([...resample(new Float32Array([0, 0.25, 0.5, 1, 1, 1, 1]), 48_000)]).toEqual([0.25, 1]);
  expect(waveformPeaks(new Float32Array([0, 0, 0.5, -0.5]), 2)).toEqual([4, 100]);
  expect(waveformPeaks(new Float32Array(100).fill(0.001), 2)).toEqual([4, 4]);
});
