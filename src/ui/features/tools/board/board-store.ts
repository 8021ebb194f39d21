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
  status: (Outcome & { saved?: SavedFile }) | null;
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
    const { shown, busy } = store.get();
    store.set({ items, holds: running ? [] : holds });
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

  async function send(asked: Omit<ThumbAiRequest, 'token' | 'aspect'>): Promise<void> {
    const { mode, lines, resume } = asked;
    const isLatest = countPress(mode);
    const answer = await ask({ ...asked, token, aspect });
    if (!isLatest()) return;
    await readAiState();
    if (!isLatest()) return;
    store.set({ busy: null });
    if (!answer.ok) return store.set({ status: answer.text ? fault(answer.text) : failure(answer) });
    store.set({ shown: { ...answer.items[0]!, label: lines.join(' / ') } });
    if (answer.missed) store.set({ status: { text: BOARD_TEXTS.missed(answer.missed) } });
    if (mode === 'edit' && !resume) store.set({ words: '' });
  }

  /** The board's title, or the title of the displayed AI picture. */
  function linesNow(): string[] {
    const { shown, items } = store.get();
    const typed = titleLinesOf(store.get());
    return typed.length > 0 ? typed : (items.find(({ ticket }) => ticket === shown?.ticket)?.lines ?? []);
  }

  const secondNow = () => roundTo(store.get().second, 2);

  async function aiPress(mode: Exclude<ThumbMode, 'edit'>): Promise<void> {
    const { shown, reason } = store.get();
    const lines = linesNow();
    const why = linesFault(lines);
    if (why) return store.set({ status: fault(why) });
    const prompt = thumbAiPrompt(lines, aspect, mode === 'fix' ? reason : undefined);
    const from = isAiPicture(shown) ? shown.ticket : undefined;
    await send({ mode, lines, prompt, from, second: secondNow() });
  }

  async function editPress(): Promise<void> {
    const { shown, holds, words: typed } = store.get();
    const words = aiThumbEditWords(typed);
    const held = holds.find(({ mode }) => mode === 'edit');
    if (!words && held) return receive(held);
    if (!words || !isAiPicture(shown)) return;
    const lines = linesNow();
    const refusal = linesFault(lines) ?? (editWordsOf(words) ? null : BOARD_TEXTS.blockedWords);
    if (refusal) return store.set({ status: fault(refusal) });
    const prompt = thumbEditPrompt(lines, aspect, words);
    await send({ mode: 'edit', lines, prompt, words, from: shown.ticket, second: secondNow() });
  }

  /** Asks for what was sent before, whatever the board shows now. */
  const receive = (held: HeldThumb) => send({ ...held, resume: true });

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
