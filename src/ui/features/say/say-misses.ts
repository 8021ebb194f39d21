// What a turn tells of the clauses that it didn't run, and where it sends the user for them.
import { WHY_TEXTS } from '#editing/say/ko-say.ts';
import { plainOf } from '#editing/say/read/clauses.ts';
import { UNDO } from '#editing/say/read/refusals.ts';
import { has, words } from '#editing/say/read/words.ts';
import { isTrimText, sayAskPlan, stemsOf } from '#editing/say/say-plan.ts';
import { foldSayText, isSayNearTab, type SayStep } from '#shared/say-types.ts';
import { type PaletteRow, searchPalette } from '#ui/editor/palette.ts';
import { registered, tabFor } from '#ui/places/register.ts';
import { MISS_TEXTS, REASON_TEXTS, SAY_TEXTS } from './ko-say.ts';

export interface SayMissLine {
  /** The clause; empty when it is the whole request. */
  line: string;
  why: string;
  /** By the ids of palette rows. */
  go: { id: string; label: string }[];
}

/** `why`: of a step that was read, and couldn't run. */
export interface Missed {
  step: SayStep;
  why?: string;
}

const TAB_NEEDLES: [tab: string, RegExp][] = [
  ['caption', words('자막|캡션', 'captions?|subtitles?')],
  ['title', words('제목|타이틀', 'title')],
  ['audio', words('소리|음악|볼륨|브금|효과음|노래', 'sound|music|volume|bgm')],
  ['speed', words('속도|배속|무음|공백|쉬는', 'speed|pauses?')],
  ['layout', words('화면|배경(?!음)|비율|확대', 'layout|zoom')],
  ['layer', words('사진|이미지|스티커|모자이크', 'picture|image|sticker')],
  ['effect', words('효과(?!음)', 'effects?')],
  ['transition', words('전환|트랜지션', 'transitions?')],
  ['clip', words('썸네일|표지|엔딩|로고', 'thumbnail|cover|logo')],
];
const SUGGESTIONS = 2;

const rowOfTab = (rows: readonly PaletteRow[], tab: string) =>
  rows.find(({ id }) => id === `tab:${tabFor(tab)?.id}`);

/** Rows of the palette that may do what a text asks for. */
function suggestSayTabs(text: string, rows: readonly PaletteRow[]): PaletteRow[] {
  const plain = plainOf(text);
  const others = rows.filter(({ id }) => id !== 'control:say');
  if (isTrimText(plain)) return [rowOfTab(rows, 'clip') ?? []].flat();
  const found = [
    has(plain, UNDO) && rows.find(({ id }) => id === 'control:undo'),
    ...plain
      .split(/\s+/)
      .map((word) => rowOfTab(rows, TAB_NEEDLES.find(([, needle]) => has(word, needle))?.[0] ?? '')),
    ...stemsOf(plain).map((stem) => stem.length > 1 && searchPalette(others, stem, [])[0]?.row),
  ];
  return [...new Set(found.flatMap((row) => row || []))].slice(0, SUGGESTIONS);
}

function ownTabOf({ args: { reason }, text, near }: SayStep<'unknown'>): string | undefined {
  if (reason && reason !== 'amount')
    return (reason === 'decor' || reason === 'more') && isSayNearTab(near) ? near : undefined;
  const plan = sayAskPlan(text);
  return plan.ask ? undefined : plan.near;
}

interface MissContext {
  request: string;
  rows: readonly PaletteRow[];
  /** The tab that the turn as a whole is about. */
  near: string | null;
  /** Said of what nobody could read, in place of the general line. */
  fallback?: string | undefined;
  /** The step that the adjust chip stands for. */
  adjusted?: SayStep | undefined;
}

export function sayMissLines(
  missed: readonly Missed[],
  { request, rows, near, fallback, adjusted }: MissContext,
): SayMissLine[] {
  const tabRows = (tabs: readonly (string | null | undefined)[]) =>
    tabs.flatMap((tab) => (tab && rowOfTab(rows, tab)) || []);
  const lines = missed.map(({ step, why: checked }) => {
    let why = checked ?? MISS_TEXTS.unread;
    let go = tabRows(registered('intents').find(({ id }) => id === step.intent)?.tabs ?? []);
    if (step.intent === 'unknown') {
      const { reason } = step.args;
      const own = tabRows([ownTabOf(step)]);
      why = reason ? REASON_TEXTS[reason] : own.length > 0 ? MISS_TEXTS.byHand : (fallback ?? why);
      if (step === adjusted) why = MISS_TEXTS.byChip;
      go = own.length > 0 || reason ? own : tabRows([near ?? step.near]);
      // Whoever says what not to do needs no way to do it.
      if (go.length === 0 && reason !== 'not') go = suggestSayTabs(step.text, rows);
      if (why === MISS_TEXTS.unread && go.length > 0) why = MISS_TEXTS.near;
    }
    const isWhole = foldSayText(step.text) === foldSayText(request) && why !== WHY_TEXTS.tooLong;
    return {
      line: isWhole ? '' : SAY_TEXTS.quote(step.text),
      why,
      go: go.map(({ id, kind, name }) => ({ id, label: kind === 'tab' ? SAY_TEXTS.goTo(name) : name })),
    };
  });
  // Both ends of one trim are missed in the same words.
  return lines.filter(
    ({ line, why }, at) => lines.findIndex((other) => other.line === line && other.why === why) === at,
  );
}
