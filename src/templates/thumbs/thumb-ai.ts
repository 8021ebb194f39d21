/** Checks requests for AI thumbnails before anything is sent, and limits what each account can see. */
import { createHash } from 'node:crypto';
import { resolve } from 'node:path';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { quickFingerprint } from '#kit/quick-fingerprint.ts';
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

const isOf = (owner: Owned, entry: Owned) => entry.video === owner.video && entry.acct === owner.acct;

export function createThumbAi(options: ThumbAiOptions, { toolInputs, now, log }: BoardServices) {
  const isPicked = (path: string) =>
    [...toolInputs.values()].some((it) => resolve(it.path) === resolve(path));
  const record = createThumbRecord({ ...options, now });
  const aiRuns = new Map<string, Owned & { work: Promise<ThumbAiAnswer> }>();

  function tagNow(): string | null {
    const id = options.account();
    return id ? createHash('sha256').update(id).digest('hex').slice(0, 8) : null;
  }

  const ownerOf = async (inputPath: string, acct: string): Promise<Owned> => ({
    video: await quickFingerprint(inputPath).catch(() => inputPath),
    inputPath,
    acct,
  });

  function aiSlotOf(ticket: string) {
    const slot = record.slots.get(ticket);
    return slot?.acct === tagNow() ? slot : undefined;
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

  async function press(input: ToolInput, second: number, payload: unknown): Promise<ThumbAiAnswer> {
    const { mode, resume, aspect = thumbAspectOf(input), ...asked } = pickThumbAiRequest(payload);
    const { prompt, words } = asked;
    if (!prompt || !mode) return refuse('invalid');
    const acct = tagNow();
    if (!acct) return refuse('auth');
    // Without its record, a request couldn't be continued later, and its pictures couldn't be kept.
    if (!(await record.aiReady)) return refuse('failed');

    const owner = await ownerOf(input.path, acct);
    const from = mode === 'set' ? '' : asked.from;
    const chosen = aiSlotOf(from);
    const pressed = { ...owner, ...asked, mode, aspect, second, from, chosenPath: chosen?.framePath };
    const { runThumbRequest, runFix } = runsNow();
    if (mode === 'fix') {
      if (from && !chosen) return refuse('expired');
      const set = chosen?.bundle ?? '';
      const bundle = record.bundles.get(set);
      if (resume && !bundle?.pending) return refuse('gone', 'fix gone');
      if (!bundle || (!bundle.pending && (bundle.closed || bundle.used >= THUMB_FIX_MAX)))
        return refuse('retry');
      // The server makes the corrections of a set one after the other.
      if (bundle.pending && !resume && !aiRuns.has(set)) return refuse('busy');
      return joined(set, owner, () => runFix(set, bundle, pressed));
    }

    const key = keyOf(pressed);
    const isHeld = record.holds.has(key);
    if (resume && !isHeld) return refuse('gone', `${mode} gone`);
    const isGuarded = from && words && prompt.endsWith(editTail(words));
    if (mode === 'edit' && !isHeld && !isGuarded) return refuse('invalid');
    if (from && !chosen && !isHeld) return refuse('expired');
    return joined(key, owner, () => runThumbRequest(pressed));
  }

  function heldOf(owner: Owned): Pick<ThumbAiState, 'holds' | 'lost'> {
    const holds: HeldThumb[] = [];
    let lost = 0;
    for (const [key, hold] of record.holds) {
      if (!isOf(owner, hold)) continue;
      const { mode, prompt, lines, second, words, from } = hold;
      if (record.isLost(hold)) lost += Number(record.holds.delete(key));
      else holds.push({ mode, prompt, lines, second, words, from });
    }
    for (const [bundle, set] of record.bundles) {
      const { pendingPrompt: prompt } = set;
      const [from, slot] = [...record.slots].find(([, each]) => each.bundle === bundle) ?? [];
      if (!prompt || !slot || !isOf(owner, set)) continue;
      if (set.pendingAt && record.isLost({ sentAt: set.pendingAt })) {
        // With the correction, the server has forgotten the set.
        Object.assign(set, NOT_PENDING, { closed: true });
        lost += 1;
      } else holds.push({ mode: 'fix', bundle, prompt, lines: slot.lines, second: slot.second, from });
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
    const owner = await ownerOf(path, acct);
    const runs = () => [...aiRuns.values()].filter((run) => isOf(owner, run));
    if (wait) await Promise.all(runs().map(({ work }) => work));
    const { holds, lost } = heldOf(owner);
    if (lost > 0) await record.write();
    return { items: keptOf(owner), holds, lost, running: runs().length > 0 };
  }

  /** Removes the pictures of a video unless work for it is running. Returns their number. */
  async function dropInput(inputPath: string): Promise<number> {
    await record.aiReady;
    const isIts = (entry: Owned) => resolve(entry.inputPath) === resolve(inputPath);
    if (isPicked(inputPath) || [...aiRuns.values()].some(isIts)) {
      log('drop skip-open');
      return 0;
    }
    const dropped = [...record.slots].filter(([, slot]) => isIts(slot));
    await Promise.all(dropped.map(record.dropSlot));
    if (dropped.length > 0) await record.write();
    log(`drop ${dropped.length}`);
    return dropped.length;
  }

  return { press, state, aiSlotOf, dropInput, idle: record.idle };
}
