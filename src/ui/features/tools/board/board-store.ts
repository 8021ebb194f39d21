// The thumbnail board of one video. Each action has a number, and only the latest action's result is shown.
import type { QxDesktop } from '#bridge/contract.ts';
import { roundTo } from '#shared/numbers.ts';
import { editWordsOf, linesOf, THUMB_LINE_MAX, type ThumbMode, thumbAspectOf } from '#shared/thumb-rules.ts';
import type {
  HeldThumb,
  KeptThumb,
  ThumbAiAnswer,
  ThumbAiRequest,
  ThumbItem,
} from '#templates/thumbs/requests.ts';
import type { PickedVideo, SavedFile } from '#templates/tools/requests.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { AI_FAILURES } from '#ui/features/ai-make/ko-ai-make.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { hasJustCome, noteCome } from '#ui/kit/state/just-come.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { BOARD_FAILURES, BOARD_TEXTS, TOOL_FAILURES } from '../ko-tools.ts';
import { broken, failureOf } from '../tools-store.ts';
import {
  aiThumbEditWords,
  arrangeAiShots,
  type BoardDraft,
  type BoardLook,
  boardPreviewPayload,
  type RedoReason,
  readBoardLook,
  thumbAiPrompt,
  thumbEditPrompt,
  titleLinesOf,
} from './board-requests.ts';

const LOOK_KEY = 'qx.thumb-board-look';
const FAILURES: Readonly<Record<string, string | undefined>> = BOARD_FAILURES;

interface Shown extends ThumbItem {
  label: string;
  /** The data that a preview was drawn from. AI pictures have none. */
  key?: string;
}

interface BoardState extends BoardDraft {
  shown: Shown | null;
  /** "waiting": an earlier request was still running when the board opened. */
  busy: 'preview' | 'waiting' | ThumbMode | null;
  isSaving: boolean;
  /** `held`: the pictures may still come, which then settles the failure. */
  status: (Outcome & { saved?: SavedFile; held?: boolean }) | null;
  items: readonly KeptThumb[];
  holds: readonly HeldThumb[];
  words: string;
  reason: RedoReason;
}

export type Board = ReturnType<typeof createBoard>;
type BoardBridge = Pick<QxDesktop['shorts']['tools'], 'thumb' | 'thumbSave' | 'thumbAi' | 'thumbAiState'>;

export const previewKeyOf = ({ presetId, color, second, line1, line2 }: BoardDraft) =>
  JSON.stringify([presetId, color, second, line1, line2]);
export const isAiPicture = (shown: Shown | null): shown is Shown => shown !== null && !shown.key;

/** Why these title lines can't be sent to the AI; null when they can. */
export function linesFault(lines: string[]): string | null {
  if (lines.length === 0) return BOARD_TEXTS.needText;
  return linesOf(lines).length === 0 ? BOARD_TEXTS.tooLong(THUMB_LINE_MAX) : null;
}

const wishFor = ({ mode, lines }: Pick<KeptThumb, 'mode' | 'lines'>) => `thumb ${mode} ${lines.join('\n')}`;

const fault = (text: string) => ({ text, failed: true });
function failure(answer: { reason?: string; cause?: string }): Outcome {
  const own = FAILURES[answer.reason ?? ''];
  return own ? fault(own) : failureOf(answer);
}

export function createBoard(video: PickedVideo, bridge: BoardBridge) {
  const { token } = video;
  const aspect = thumbAspectOf(video);
  const store = createStore<BoardState>({
    ...readBoardLook(readKept(LOOK_KEY)),
    second: 0,
    line1: '',
    line2: '',
    shown: null,
    busy: null,
    isSaving: false,
    status: null,
    items: [],
    holds: [],
    words: '',
    reason: 'letters',
  });
  let presses = 0;
  let reads = 0;

  /** Returns a function that tells whether this is still the latest action. */
  function countPress(busy: BoardState['busy']): () => boolean {
    const press = ++presses;
    store.set({ busy, status: null });
    return () => press === presses;
  }

  function choose({ ticket, url, bundle, lines }: KeptThumb): void {
    store.set({ shown: { ticket, url, bundle, label: lines.join(' / ') } });
  }

  /** Reads pictures and waiting requests from the core, which stores them. */
  async function readAiState(wait = false): Promise<void> {
    const read = ++reads;
    const answer = await bridge.thumbAiState({ token, wait }).catch(broken);
    if (read !== reads) return;
    if (store.get().busy === 'waiting') store.set({ busy: null });
    if (!answer.ok) return;
    const { items, holds, lost, running } = answer;
    const { shown, busy, status, items: before } = store.get();
    const late = status?.held
      ? items.filter(({ ticket }) => before.every((item) => item.ticket !== ticket))
      : [];
    for (const item of late) noteCome(wishFor(item));
    store.set({ items, holds: running ? [] : holds, ...(late.length > 0 && { status: null }) });
    if (lost > 0) store.set({ status: fault(BOARD_FAILURES.lost) });
    // The shown picture belongs to another account, so it is removed.
    if (isAiPicture(shown) && !items.some(({ ticket }) => ticket === shown.ticket))
      store.set({ shown: null });
    const [first] = arrangeAiShots(items).shots;
    if (first && !busy && !store.get().shown) choose(first);
    if (!running) return;
    if (!busy) store.set({ busy: 'waiting' });
    void readAiState(true);
  }

  async function previewPress(): Promise<void> {
    const draft = store.get();
    const payload = boardPreviewPayload(draft, video);
    if (!payload) return store.set({ status: fault(BOARD_TEXTS.needText) });
    if (draft.busy === 'preview') return;
    const isLatest = countPress('preview');
    store.set({ shown: null });
    const answer = await bridge.thumb({ token, payload, second: roundTo(draft.second, 2) }).catch(broken);
    if (!isLatest()) return;
    const made = { key: previewKeyOf(draft), label: titleLinesOf(draft).join(' / ') };
    store.set({
      busy: null,
      ...(answer.ok ? { shown: { ...answer, ...made } } : { status: failure(answer) }),
    });
    // The core continues an AI request that this action replaced on the board.
    if (draft.busy) void readAiState();
  }

  /** After a refusal, the request is repeated if the user signs in or agrees. */
  async function ask(request: ThumbAiRequest, mends = 2): Promise<ThumbAiAnswer & { text?: string }> {
    const answer: ThumbAiAnswer = await bridge.thumbAi(request).catch(broken);
    if (answer.ok) return answer;
    const text = FAILURES[answer.reason] ?? TOOL_FAILURES[answer.reason] ?? AI_FAILURES[answer.reason];
    if (text || mends === 0) return { ...answer, text };
    const refusal = await answerRefusal(answer.reason);
    return refusal.next === 'stop' ? { ...answer, text: refusal.text } : ask(request, mends - 1);
  }

  async function send(asked: Pick<ThumbAiRequest, 'mode' | 'lines' | 'from' | 'words' | 'resume'>) {
    const { mode, lines, words = '' } = asked;
    const { second, reason } = store.get();
    const prompt =
      mode === 'edit'
        ? thumbEditPrompt(lines, aspect, words)
        : thumbAiPrompt(lines, aspect, mode === 'fix' ? reason : undefined);
    const isLatest = countPress(mode);
    const answer = await ask({ ...asked, token, prompt, aspect, second: roundTo(second, 2) });
    if (!isLatest()) return;
    await readAiState();
    if (!isLatest()) return;
    store.set({ busy: null });
    if (!answer.ok) {
      if (answer.words) store.set({ words: answer.words });
      const outcome = answer.text ? fault(answer.text) : failure(answer);
      return store.set({ status: { ...outcome, held: answer.held } });
    }
    store.set({ shown: { ...answer.items[0]!, label: lines.join(' / ') } });
    if (answer.missed) store.set({ status: { text: BOARD_TEXTS.missed(answer.missed) } });
    if (mode === 'edit')
      store.set(answer.resumed ? { status: { text: BOARD_TEXTS.editResumed } } : { words: '' });
    else if (answer.resumed && !asked.resume) store.set({ status: { text: BOARD_TEXTS.resumed } });
  }

  /** The board's title, or the title of the displayed AI picture. */
  function linesNow(): string[] {
    const { shown, items } = store.get();
    const typed = titleLinesOf(store.get());
    return typed.length > 0 ? typed : (items.find(({ ticket }) => ticket === shown?.ticket)?.lines ?? []);
  }

  async function aiPress(mode: Exclude<ThumbMode, 'edit'>): Promise<void> {
    const { shown } = store.get();
    const lines = linesNow();
    const why = linesFault(lines);
    if (why) return store.set({ status: fault(why) });
    if (hasJustCome(wishFor({ mode, lines }))) return;
    await send({ mode, lines, from: isAiPicture(shown) ? shown.ticket : undefined });
  }

  async function editPress(): Promise<void> {
    const { shown, holds, words: typed } = store.get();
    const held = holds.find(({ mode }) => mode === 'edit');
    const from = isAiPicture(shown) ? shown.ticket : undefined;
    const words = aiThumbEditWords(typed) || held?.words;
    if (!words || !(held || from)) return;
    const why = linesFault(linesNow());
    // A waiting edit is sent unchanged, whatever the board shows now.
    if (held)
      return send({ mode: 'edit', lines: why ? (held.lines ?? []) : linesNow(), words, from, resume: true });
    const refusal = why ?? (editWordsOf(words) ? null : BOARD_TEXTS.blockedWords);
    return refusal
      ? store.set({ status: fault(refusal) })
      : send({ mode: 'edit', lines: linesNow(), words, from });
  }

  function receive({ mode, lines, words, bundle }: HeldThumb): Promise<void> {
    const ofSet = store.get().items.find((item) => bundle && item.bundle === bundle);
    return send({ mode, lines: lines ?? ofSet?.lines ?? [], words, from: ofSet?.ticket, resume: true });
  }

  async function savePress(): Promise<void> {
    const { shown, isSaving } = store.get();
    if (!shown || isSaving) return;
    store.set({ isSaving: true, status: null });
    const answer = await bridge.thumbSave({ ticket: shown.ticket }).catch(broken);
    store.set({ isSaving: false });
    if ('canceled' in answer) return;
    store.set({
      status: answer.ok ? { text: BOARD_TEXTS.saved(answer.name), saved: answer } : failure(answer),
    });
  }

  function setLook(look: Partial<BoardLook>): void {
    store.set(look);
    const { presetId, color } = store.get();
    writeKept(LOOK_KEY, { presetId, color });
  }

  return { video, store, setLook, choose, readAiState, previewPress, aiPress, editPress, receive, savePress };
}

let latest: Board | undefined;

/** Returns the board of the picked video. What was typed on it stays while another screen is open. */
export function boardOf(video: PickedVideo): Board {
  if (latest?.video.token !== video.token) latest = createBoard(video, qxDesktop!.shorts.tools);
  return latest;
}
