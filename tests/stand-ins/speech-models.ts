// Speech models of one step each, served where the real ones are fetched. The real libraries load and run them.

import type { BrowserContext } from 'playwright-core';

/** What the hearing model makes of any sound. */
export const HEARD = 'good morning';

/** The speaking model hums this long for each word. */
const WORD_SAMPLES = 6000;

type Field = [number, number | string | Buffer];

const varint = (value: number): number[] =>
  value < 128 ? [value] : [(value % 128) + 128, ...varint(value >> 7)];

/** One message of the protocol buffers that a model file is written in. */
function message(...fields: Field[]): Buffer {
  return Buffer.concat(
    fields.flatMap(([number, value]) => {
      if (typeof value === 'number') return Buffer.from([...varint(number * 8), ...varint(value)]);
      const bytes = Buffer.from(value);
      return [Buffer.from([...varint(number * 8 + 2), ...varint(bytes.length)]), bytes];
    }),
  );
}

const [FLOAT, INT64] = [1, 7];

/** A model that answers each token with its row of a table; without a table, one that hands on its samples. */
function model(input: string, output: string, table?: number[][]): Buffer {
  const port = (name: string, type: number) => message([1, name], [2, message([1, message([1, type])])]);
  const step: Field[] = table
    ? [
        [1, message([1, 'table'], [1, input], [2, output], [4, 'Gather'])],
        [
          5,
          message(
            [1, table.length],
            [1, table[0]?.length ?? 0],
            [2, FLOAT],
            [8, 'table'],
            [9, Buffer.from(new Float32Array(table.flat()).buffer)],
          ),
        ],
      ]
    : [[1, message([1, input], [2, output], [4, 'Identity'])]];
  const graph = message(
    ...step,
    [2, 'tiny'],
    [11, port(input, table ? INT64 : FLOAT)],
    [12, port(output, FLOAT)],
  );
  return message([1, 8], [7, graph], [8, message([2, 14])]);
}

const TOKENS = ['<s>', ...HEARD.split(' '), '</s>'];
const LAST = TOKENS.length - 1;
const hum = Array.from(
  { length: WORD_SAMPLES },
  (_, at) => 0.3 * Math.sin(at / 10) * Math.sin((Math.PI * at) / WORD_SAMPLES),
);

const TOKENIZER = {
  'tokenizer_config.json': { model_max_length: 512 },
  'tokenizer.json': {
    added_tokens: [0, LAST].map((id) => ({ id, content: TOKENS[id], special: true })),
    normalizer: null,
    pre_tokenizer: { type: 'WhitespaceSplit' },
    post_processor: null,
    decoder: null,
    model: {
      type: 'WordPiece',
      unk_token: '<s>',
      vocab: Object.fromEntries(TOKENS.map((token, id) => [token, id])),
    },
  },
};

const MODELS: Record<string, Record<string, Buffer | object>> = {
  'moonshine-base-ONNX': {
    ...TOKENIZER,
    'config.json': {
      model_type: 'moonshine',
      is_encoder_decoder: true,
      decoder_start_token_id: 0,
      eos_token_id: LAST,
      decoder_num_hidden_layers: 0,
    },
    'generation_config.json': {},
    'preprocessor_config.json': {
      feature_extractor_type: 'MoonshineFeatureExtractor',
      processor_class: 'MoonshineProcessor',
      sampling_rate: 16_000,
    },
    'onnx/encoder_model.onnx': model('input_values', 'last_hidden_state'),
    // Each token calls for the next.
    'onnx/decoder_model_merged_quantized.onnx': model(
      'input_ids',
      'logits',
      TOKENS.map((_, token) => TOKENS.map((_, next) => Number(next === token + 1))),
    ),
  },
  'Kokoro-82M-v1.0-ONNX': {
    ...TOKENIZER,
    'config.json': { model_type: 'style_text_to_speech_2' },
    'onnx/model_quantized.onnx': model(
      'input_ids',
      'waveform',
      TOKENS.map(() => hum),
    ),
  },
};

const bytesOf = (file: Buffer | object) => (Buffer.isBuffer(file) ? file : JSON.stringify(file));

/** The hearing model for a browser that nobody stands in for the web to: its files go into the page's cache, by address. */
export const hearingFiles = (): Record<string, string> =>
  Object.fromEntries(
    Object.entries(MODELS['moonshine-base-ONNX'] ?? {}).map(([path, file]) => [
      `https://huggingface.co/onnx-community/moonshine-base-ONNX/resolve/main/${path}`,
      Buffer.from(bytesOf(file)).toString('base64'),
    ]),
  );

/** Answers the list of all that the window asks of other computers than ours, which grows. */
export async function serveTinyModels(context: BrowserContext): Promise<string[]> {
  const asked: string[] = [];
  await context.route(/^https:/, (route) => {
    const url = route.request().url();
    const [, name = '', path = ''] = /([^/]+)\/resolve\/main\/(.+)$/.exec(url) ?? [];
    const file = MODELS[name]?.[path];
    asked.push(url);
    const body = bytesOf(file ?? {});
    return route.fulfill({ status: file ? 200 : 404, body, headers: { 'access-control-allow-origin': '*' } });
  });
  return asked;
}
