// The hosted service, OpenAI and Claude for tests. Each knows one secret, and repeats any other in its refusal.

import { localServer } from '../fixtures/local-server.ts';
import { sendJson, sendReply } from './brain-wire.ts';
import { sendClaudeAnswer } from './claude-wire.ts';

export const SECRETS = {
  hosted: 'vi1.account1.right-code-0123456789abc',
  openai: 'sk-right-key-0123456789abcdef',
  claude: 'sk-ant-right-key-0123456789',
};
export const ACCOUNT_KEY = 'plum-otter-lantern-42';

const MODELS = { hosted: ['vorls'], openai: ['whisper-1', 'gpt-5.6-terra', 'gpt-5.6-luna'], claude: [] };

export type StandInCloud = Awaited<ReturnType<typeof startStandInCloud>>;

export async function startStandInCloud() {
  const { url, close } = await localServer(async (request, response) => {
    const [, service, path] = /^\/(\w+)\/v1(.*)$/.exec(request.url ?? '') as unknown as [
      string,
      keyof typeof SECRETS,
      string,
    ];
    const bytes = Buffer.concat(await request.toArray());
    const body = bytes.toString();
    const secret = request.headers.authorization?.replace('Bearer ', '');
    const answer = (value: object) => sendJson(response, 200, value);
    const refuse = (status: number, code: string, message: string) =>
      sendJson(response, status, { error: { code: service === 'hosted' ? `vorls_${code}` : code, message } });
    cloud.asked.push({ path: `${service}${path}`, body });

    if (path === '/restore') {
      const { key } = JSON.parse(body);
      return key === ACCOUNT_KEY
        ? answer({ code: SECRETS.hosted })
        : refuse(401, 'key', `${key} opens nothing.`);
    }
    if (secret !== SECRETS[service]) return refuse(401, 'unknown', `${secret} isn't known here.`);
    if (path === '/models') return answer({ data: MODELS[service].map((id) => ({ id })) });
    if (path.startsWith('/models/')) return answer({ id: path.slice('/models/'.length) });
    if (path === '/key') return refuse(404, 'no_key', 'This account has no key yet.');
    if (path === '/key/rotate') return answer({ key: ACCOUNT_KEY });
    if (cloud.isUsedUp) return refuse(402, 'used_up', `${secret} has used up this month.`);
    if (path === '/audio/transcriptions')
      return answer({ text: cloud.hear(bytes.subarray(bytes.indexOf('RIFF'))) });
    if (path === '/audio/speech') return response.end(cloud.say(JSON.parse(body).input));

    const params = JSON.parse(body);
    if (service === 'claude')
      return sendClaudeAnswer(response, { blocks: [{ type: 'text', text: 'Claude has done it.' }] });
    const usage = { prompt_tokens: 1_000_000, completion_tokens: 0 };
    return sendReply(response, params, { text: `This is ${params.model} in the cloud.`, usage }, 0);
  });

  const cloud = {
    /** The variables that start a server with all three. */
    env: {
      KELVO_CLOUD_URL: `${url}/hosted/v1/`,
      KELVO_OPENAI_URL: `${url}/openai/v1`,
      KELVO_CLOUD_OWN_KEY: '1',
      ANTHROPIC_BASE_URL: `${url}/claude`,
    },
    /** Oldest first. */
    asked: [] as { path: string; body: string }[],
    /** The words in a WAV, and a text as bare samples. */
    hear: (_wav: Buffer) => ' Hello there ',
    say: (_text: string): Buffer | string => 'sound',
    /** Makes it refuse all work. */
    isUsedUp: false,
    [Symbol.asyncDispose]: close,
  };
  return cloud;
}
