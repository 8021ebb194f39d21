/** Checks requests for AI thumbnails before anything is sent, and limits what each account can see. */
import { createHash } from 'node:crypto';
import { resolve } from 'node:path';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { Patience } from '#kit/patience.ts';
import { createArriving } from '#server/orders/arriving.ts';
import { AI_PROMPT_MAX, THUMB_FIX_MAX } from '#shared/ai-kinds.ts';
import { failed } from '#shared/answer.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { asRecord, textOf } from '#shared/record.ts';
import {
  AI_ASPECTS,
  editTail,
  editWordsOf,
  linesOf,
  THUMB_MODES,
  type ThumbMode,
  thumbAspectOf,
} from '#shared/thumb-rules.ts';
import type { ToolInput } from '../tools/requests.ts';
import type { HeldThumb, KeptThumb, ThumbAiAnswer, ThumbAiState } from './requests.ts';
import type { ThumbPictures } from './thumb-pictures.ts';
import { createThumbRecord, keyOf, type Owned, type ThumbRecordOptions } from './thumb-record.ts';
import { createThumbRuns, NOT_PENDING, type ThumbClient } from './thumb-runs.ts';

export interface ThumbAiOptions extends ThumbPictures, Omit<ThumbRecordOptions, 'now'> {
  client(): ThumbClient;
  /** Returns the id of the signed-in user. */
  account(): string | null;
  pollMs?: number;
  /** How long the pictures of open requests are fetched in the background. */
  patience?: Patience;
}

interface BoardServices {
  toolInputs: ReadonlyMap<string, ToolInput>;
  now(): number;
  log(outcome: string): void;
}

function pickThumbAiRequest(payload: unknown) {
  const asked = asRecord(payload) ?? {};
  const prompt = typeof asked.prompt === 'string' ? asked.prompt.trim() : '';
  return {
    prompt: [...prompt].length <= AI_PROMPT_MAX ? prompt : '',
    mode: THUMB_MODES.find((mode) => mode === asked.mode),
    from: textOf(asked.from),
    aspect: AI_ASPECTS.find((aspect) => aspect === asked.aspect),
    words: editWordsOf(asked.words),
    lines: linesOf(asked.lines),
    resume: asked.resume === true,
  };
}

/** An open request that the core continues without a press. */
interface Continued extends Owned {
  prompt: string;
  words: string;
}

const isOf = (owner: Owned, entry: Owned) => entry.inputPath === owner.inputPath && entry.acct === owner.acct;

export function createThumbAi(options: ThumbAiOptions, { toolInputs, now, log }: BoardServices) {
  const isPicked = (path: string) =>
    [...toolInputs.values()].some((it) => resolve(it.path) === resolve(path));
  const record = createThumbRecord({ ...options, now });
  const aiRuns = new Map<string, Owned & { work: Promise<ThumbAiAnswer> }>();
  /**
   * What was fetched in the background, until the board has been told. It still offers the request, so a press means this
   * answer and must not order anew.
   */
  const arrived = new Map<string, Continued & { answer: Extract<ThumbAiAnswer, { ok: true }> }>();

  function tagNow(): string | null {
    const id = options.account();
    return id ? createHash('sha256').update(id).digest('hex').slice(0, 8) : null;
  }

  function aiSlotOf(ticket: string) {
    const slot = record.slots.get(ticket);
    if (!slot || slot.acct !== tagNow()) return undefined;
    return { ...slot, inputPath: record.placeOf(slot.inputPath) };
  }

  function refuse(reason: string, logged = reason) {
    log(logged);
    return failed(reason);
  }

  /** A repeated press with the same key sends nothing and gets the result of the first one. */
  function joined(key: string, owner: Owned, start: () => Promise<ThumbAiAnswer>): Promise<ThumbAiAnswer> {
    const work =
      aiRuns.get(key)?.work ??
      start()
        .catch((error): ThumbAiAnswer => refuse(errorFailCode(error) === 'space' ? 'space' : 'failed'))
        .finally(() => aiRuns.delete(key));
    aiRuns.set(key, { ...owner, work });
    return work;
  }

  /** The client may be created later than the board. */
  const runsNow = () => createThumbRuns({ ...options, client: options.client(), record, now, log });

  /** Returns what continues each of the user's open requests, by key. */
  function openRequests(acct: string): Map<string, () => Promise<ThumbAiAnswer>> {
    const { runThumbRequest, runFix } = runsNow();
    const open = new Map<string, () => Promise<ThumbAiAnswer>>();
    const add = (key: string, asked: Continued, run: () => Promise<ThumbAiAnswer>) => {
      const runAndNote = async () => {
        const answer = await run();
        if (answer.ok && !openRequests(acct).has(key)) arrived.set(key, { ...asked, answer });
        return answer;
      };
      open.set(key, () => joined(key, asked, runAndNote));
    };
    for (const [key, hold] of record.holds)
      if (hold.acct === acct && !record.isLost(hold))
        add(key, hold, () => runThumbRequest(key, hold.mode, hold));
    for (const [set, bundle] of record.bundles) {
      const slot = [...record.slots.values()].find((each) => each.bundle === set);
      const isFetched = bundle.acct === acct && bundle.pending && slot;
      if (!isFetched || record.isLost({ sentAt: bundle.pendingAt ?? 0 })) continue;
      const asked = {
        ...slot,
        acct,
        prompt: bundle.pendingPrompt ?? '',
        words: '',
        chosenPath: slot.framePath,
      };
      add(keyOf(bundle, 'fix', set), asked, () => runFix(set, bundle, asked));
    }
    return open;
  }

  function takeArrived(key: string, mode: ThumbMode, prompt: string): ThumbAiAnswer | undefined {
    const come = arrived.get(key);
    arrived.delete(key);
    if (!come || come.prompt === prompt) return come?.answer;
    return { ...come.answer, resumed: true, mode, words: come.words || undefined };
  }

  // Requests stay open while another account is signed in, or none. Other refusals are final.
  const isRefused = (answer: ThumbAiAnswer) => !answer.ok && !answer.held && answer.reason !== 'auth';
  const arriving = createArriving(async (acct) => {
    const open = () => [...openRequests(acct).values()];
    const answers = tagNow() === acct ? await Promise.all(open().map((request) => request())) : [];
    return open().length === 0 || (answers.length > 0 && answers.every(isRefused));
  }, options.patience);

  /** The accounts whose requests of earlier runs have been looked for. */
  const resumed = new Set<string>();
  async function resume(): Promise<void> {
    const acct = tagNow();
    if (!acct || resumed.has(acct) || !(await record.aiReady)) return;
    resumed.add(acct);
    await record.adopt(acct);
    arriving.fetchLater(acct);
  }

  async function press(input: ToolInput, second: number, payload: unknown): Promise<ThumbAiAnswer> {
    const {
      prompt,
      mode,
      from,
      words,
      lines,
      resume,
      aspect = thumbAspectOf(input),
    } = pickThumbAiRequest(payload);
    if (!prompt || !mode) return refuse('invalid');
    const acct = tagNow();
    if (!acct) return refuse('auth');
    // Without its record, a request couldn't be continued later, and its pictures couldn't be kept.
    if (!(await record.aiReady)) return refuse('failed');
    await record.adopt(acct);

    const owner = { inputPath: await record.inputPathOf(input.path), acct };
    const chosen = mode === 'set' ? undefined : aiSlotOf(from);
    const set = chosen?.bundle ?? '';
    const key = keyOf(owner, mode, mode === 'fix' ? set : aspect);
    const come = takeArrived(key, mode, prompt);
    if (come) return come;
    const isHeld = record.holds.has(key);
    if (resume && mode !== 'fix' && !isHeld) return refuse('gone', `${mode} gone`);
    const isGuarded = from && words && prompt.endsWith(editTail(words));
    if (mode === 'edit' && !isHeld && !isGuarded) return refuse('invalid');
    if (mode !== 'set' && from && !chosen && !isHeld) return refuse('expired');

    const { runThumbRequest, runFix } = runsNow();
    const asked = { ...owner, aspect, prompt, lines, second, chosenPath: chosen?.framePath };
    const pressed = { ...asked, words: mode === 'edit' ? words : '' };
    const run = async (start: () => Promise<ThumbAiAnswer>) => {
      const answer = await joined(key, owner, start);
      // Also after an answer with only some of the pictures.
      if (openRequests(acct).has(key)) arriving.fetchLater(acct);
      // The press may have joined a run of the background.
      return takeArrived(key, mode, prompt) ?? answer;
    };
    if (mode !== 'fix') return run(() => runThumbRequest(key, mode, pressed));

    const bundle = record.bundles.get(set);
    if (resume && !bundle?.pending) return refuse('gone', 'fix gone');
    if (!bundle || (!bundle.pending && (bundle.closed || bundle.used >= THUMB_FIX_MAX)))
      return refuse('retry');
    return run(() => runFix(set, bundle, pressed));
  }

  function heldOf(owner: Owned): Pick<ThumbAiState, 'holds' | 'lost'> {
    const holds: HeldThumb[] = [];
    let lost = 0;
    for (const [key, hold] of record.holds) {
      if (!isOf(owner, hold)) continue;
      const { mode, lines, second, words } = hold;
      if (record.isLost(hold)) lost += Number(record.holds.delete(key));
      else holds.push({ mode, lines, second, words: words || undefined });
    }
    for (const [bundle, set] of record.bundles) {
      if (!set.pending || !isOf(owner, set)) continue;
      if (set.pendingAt && record.isLost({ sentAt: set.pendingAt })) {
        // With the correction, the server has forgotten the set.
        Object.assign(set, NOT_PENDING, { closed: true });
        lost += 1;
      } else holds.push({ mode: 'fix', bundle });
    }
    return { holds, lost };
  }

  const keptOf = (owner: Owned): KeptThumb[] =>
    [...record.slots]
      .filter(([, slot]) => isOf(owner, slot))
      .map(([ticket, { framePath, mode = 'one', seq = 0, lines = [], second, bundle }]) => ({
        ticket,
        url: createMediaProtocolUrl(framePath),
        mode,
        seq,
        lines,
        second,
        bundle: bundle && record.bundles.has(bundle) ? bundle : undefined,
      }))
      .sort((one, other) => one.seq - other.seq);

  /** With `wait`, it first waits for the running requests of this video. */
  async function state({ path }: ToolInput, wait: boolean): Promise<ThumbAiState> {
    await record.aiReady;
    const acct = tagNow();
    if (!acct) return { items: [], holds: [], lost: 0, running: false };
    await resume();
    const owner = { inputPath: await record.inputPathOf(path), acct };
    const runs = () => [...aiRuns.values()].filter((run) => isOf(owner, run));
    if (wait) await Promise.all(runs().map(({ work }) => work));
    for (const [key, come] of arrived) if (isOf(owner, come)) arrived.delete(key);
    const { holds, lost } = heldOf(owner);
    if (lost > 0) await record.write();
    return { items: keptOf(owner), holds, lost, running: runs().length > 0 };
  }

  /** Removes the pictures of a video unless work for it is running. Returns their number. */
  async function dropInput(inputPath: string): Promise<number> {
    await record.aiReady;
    const isIts = (entry: Owned) => resolve(record.placeOf(entry.inputPath)) === resolve(inputPath);
    const known = [...record.slots].filter(([, slot]) => isIts(slot));
    // A project has a copy of its video. The pictures are those of the original, which may be on a drive that isn't connected.
    if (known.length === 0) return 0;
    // Another video may have taken the path of one that was renamed.
    await record.inputPathOf(inputPath);
    if (isPicked(inputPath) || [...aiRuns.values()].some(isIts)) {
      log('drop skip-open');
      return 0;
    }
    const dropped = known.filter(([, slot]) => isIts(slot));
    await Promise.all(dropped.map(record.dropSlot));
    if (dropped.length > 0) await record.write();
    log(`drop ${dropped.length}`);
    return dropped.length;
  }

  return { press, state, resume, aiSlotOf, dropInput, stopFetching: arriving.stopAll, idle: record.idle };
}
