/**
 * Brings the sound of each line of a dub. The sounds stay on this computer. So after a correction, or when the clip's
 * length or speed has changed, only those lines are ordered that this voice hasn't said yet.
 */
import { join } from 'node:path';
import { createJoinedWork } from '#kit/joined-work.ts';
import type { Ledger } from '#server/orders/ledger.ts';
import { failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import type { AiCreateClient, AiFailure, JobAnswer } from '../create/ai-create-client.ts';
import { type AiCreateRequest, type DubLine, pickCreate } from '../create/pick-create.ts';
import { type DoneJob, type DubbedLine, dubbedLinesOf } from '../create/pick-job.ts';
import { newStamp } from '../create/result-files.ts';
import { keepSounds, openJobsOf, type SpokenVoice, type SpokenVoices } from './spoken-voices.ts';

type DubRequest = AiCreateRequest & Required<Pick<AiCreateRequest, 'dub'>>;
type SaidLine = SpokenVoice & DubLine & { seconds: number };

interface LineServices {
  client: Pick<AiCreateClient, 'fetchJson' | 'isResultUrl'>;
  ledger: Pick<Ledger, 'open'>;
  /** Where the sound of each line lies. */
  said: SpokenVoices;
  dir: string;
}

/** What the handler of one press does for its lines. */
interface Press {
  /** The user has heard these lines, and wants all of them said in another way. */
  isAnother: boolean;
  onlyOpen: boolean;
  /** Orders lines and waits until they are made. With `onlyOpen`, only those that were ordered before. */
  order(request: DubRequest, onlyOpen: boolean): Promise<JobAnswer>;
  /** Downloads a sound to a temporary file. */
  fetchSound(url: string, job: DoneJob): Promise<{ ok: true; path: string } | AiFailure>;
}

const inTime = <Line extends Pick<DubLine, 'start'>>(lines: readonly Line[]): Line[] =>
  lines.toSorted((one, other) => one.start - other.start);

/** Finds the line that each sound says. The server may leave lines out. */
function withAskedText(sounds: readonly DubbedLine[], asked: readonly DubLine[]): DubbedLine[] {
  const lines = inTime(asked);
  return inTime(sounds).flatMap((sound, at) => {
    const isWhole = lines.length === sounds.length;
    const line = isWhole ? lines[at] : lines.find(({ start }) => start === sound.start);
    return line ? { ...sound, text: line.text } : [];
  });
}

const hasAny = ({ dub }: DubRequest, lines: readonly DubLine[]) =>
  dub.lines.some(({ text }) => lines.some((line) => line.text === text));

export function createDubbedLines({ client, ledger, said, dir }: LineServices) {
  /** Returns null for an invalid request. */
  function requestOf(value: unknown): DubRequest | null {
    const request = pickCreate(value, client.isResultUrl);
    return request?.dub ? { ...request, dub: request.dub } : null;
  }

  const voiceOf = ({ option, voiceId, dub }: DubRequest) => [option, voiceId, dub.lang];
  const keyOf = (request: DubRequest, text: string) => said.keyOf([...voiceOf(request), text]);

  async function fetchLines(
    request: DubRequest,
    { order, fetchSound }: Press,
    onlyOpen: boolean,
  ): Promise<{ ok: true } | AiFailure> {
    const job = await order(request, onlyOpen);
    if (!job.ok) return job;
    if (job.status !== 'done') return failed('retry');
    // For a request id that it already knows, the server returns the address of the stored list instead of the lines.
    const told = job.lines?.length
      ? job.lines
      : dubbedLinesOf(asRecord(await client.fetchJson(job.url))?.lines, client.isResultUrl);
    const lines = withAskedText(told ?? [], request.dub.lines);
    if (lines.length === 0) return failed('retry');
    const sounds = [];
    for (const { url, text, seconds } of lines) {
      const sound = await fetchSound(url, job);
      if (!sound.ok) return sound;
      const path = join(dir, `ai-line-${newStamp()}.mp3`);
      const voice = { path, seconds, jobId: job.jobId, provider: job.provider };
      sounds.push({ key: keyOf(request, text), from: sound.path, voice });
    }
    return keepSounds(said, sounds).then(
      () => ({ ok: true }),
      () => failed('add-failed'),
    );
  }

  const joinFetching = createJoinedWork<{ ok: true } | AiFailure>();
  /** Two dubs may need the same order at once. The server deletes its sounds as soon as one of them is finished. */
  const fetchOnce = (request: DubRequest, press: Press, onlyOpen = press.onlyOpen) =>
    joinFetching(said.keyOf(request), () => fetchLines(request, press, onlyOpen));

  async function bring(
    request: DubRequest,
    press: Press,
  ): Promise<{ ok: true; lines: SaidLine[]; jobIds: string[] } | AiFailure> {
    const { lang, lines } = request.dub;
    const fetched: DubRequest[] = [];

    async function missing(): Promise<DubLine[]> {
      const texts = new Map(lines.toReversed().map((line) => [line.text, line]));
      for (const [text, line] of texts) {
        const isWanted = !press.isAnother || fetched.some((other) => hasAny(other, [line]));
        if (isWanted && (await said.find(keyOf(request, text)))) texts.delete(text);
      }
      return inTime([...texts.values()]);
    }

    // Lines that were ordered for another state of the clip are paid for, and may still be on their way.
    const open = (await ledger.open()).flatMap(({ json }) => requestOf(json) ?? []);
    for (const other of open.filter((each) => String(voiceOf(each)) === String(voiceOf(request)))) {
      if (!hasAny(other, await missing())) continue;
      const told = await fetchOnce(other, press, true);
      if (told.ok) fetched.push(other);
      else if (told.reason !== 'gone') return told;
    }
    const unsaid = await missing();
    if (unsaid.length > 0) {
      const told = await fetchOnce({ ...request, dub: { lang, lines: unsaid } }, press);
      if (!told.ok) return told;
    }

    const brought: SaidLine[] = [];
    for (const line of lines) {
      const voice = await said.find(keyOf(request, line.text));
      if (voice) brought.push({ ...line, ...voice, seconds: voice.seconds ?? 0 });
    }
    return brought.length > 0
      ? { ok: true, lines: brought, jobIds: await openJobsOf(ledger, brought) }
      : failed('retry');
  }

  return { requestOf, bring };
}
