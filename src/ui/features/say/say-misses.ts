// Explains which parts of a request weren't done, and suggests where the user can do them.
import { WHY_TEXTS } from '#editing/say/ko-say.ts';
import { SECONDS } from '#editing/say/read/amounts.ts';
import { plainOf } from '#editing/say/read/clauses.ts';
import { quotesOf } from '#editing/say/read/held.ts';
import { EDGE, edgeIn, KEEP } from '#editing/say/read/read-clip.ts';
import { START_OVER, UNDO } from '#editing/say/read/refusals.ts';
import { words } from '#editing/say/read/word-list.ts';
import { ADD, BIG, GRIPE, has, knowsAll, RAISE, REMOVE, SMALL } from '#editing/say/read/words.ts';
import { isTrimText, sayAskPlan, stemsOf } from '#editing/say/say-plan.ts';
import { searchKey } from '#shared/letters.ts';
import { bareWord, splitParticle } from '#shared/particles.ts';
import { foldSayText, isSayNearTab, type SayStep } from '#shared/say-types.ts';
import { type PaletteRow, searchPalette } from '#ui/editor/controls/palette.ts';
import { registered, tabFor } from '#ui/places/register.ts';
import { MISS_TEXTS, REASON_TEXTS, SAY_TEXTS } from './ko-say.ts';

export interface SayMissLine {
  /** The part of the request; empty when it is the whole one. */
  line: string;
  why: string;
  /** Rows of the command palette, by id. */
  go: { id: string; label: string }[];
}

/** `why` explains a step that was understood but couldn't run. */
export interface Missed {
  step: SayStep;
  why?: string;
}

const BETWEEN_CUTS = words`
  전환, 트랜지션, 디졸브, 넘어[가갈], (컷|장면)[이가]? 바[뀌뀔], 스르륵
  transitions?
`;
/** Matches a verb whose object is a cut. */
const cutThen = (verb: RegExp) =>
  new RegExp(
    String.raw`(?:(?<!캡)컷|장면)[을를은는도만]?\s*(?:하나[를만]?\s*)?(?:[더좀다]\s+)?(?:${verb.source})`,
    'gi',
  );
const CUT_ORDER = words`
  (컷|장면|(부분|구간)[을를만]).*(순서|자리 바[꿔꾸꿀]|(앞|뒤|처음|끝|번째|사이)[가-힣]*로 (옮|보내|보낼|가져|당겨|빼))
  (번째?|마지막|첫) (컷|장면)[을를]? .*(앞|뒤|처음|끝)으?로$
  (컷|장면)(이랑|랑|하고|과|와) .*(컷|장면)[을를]? 바[꿔꾸꿀], (컷|장면)[을를]? (좀 )?옮[겨기길]
  (move|reorder|swap).*(cuts?|scenes?)
`;
/** The tools for a whole cut. Which one is meant depends on the verb. */
const CUT_TOOLS: [pattern: RegExp, controls: string[]][] = [
  [CUT_ORDER, ['moveCutBack', 'moveCutOn']],
  [cutThen(REMOVE), ['removePick', 'splitCut']],
  [cutThen(ADD), ['addCut']],
];
const TAB_NEEDLES: [tab: string, RegExp][] = [
  ['caption', words`자막, 캡션, captions?, subtitles?`],
  ['title', words`제목, 타이틀, title`],
  ['audio', words`소리, 음악, 볼륨, 브금, 효과음, 노래(?!방), 울림, 안 들[려리], sound, music, volume, bgm`],
  [
    'speed',
    words`속도, 배속, \d배, 빨리, 느리게, 빠르게, 천천히, 무음, 공백, 쉬는, speed, slow, fast, pauses?`,
  ],
  [
    'layout',
    words`
      화면, 배경(?!음), 비율, 정사각, (?<![가-힣])줌(?![가-힣]), \d대\d, 확대, 회전
      (?<!되)돌[려리](?! [놔놓]), 기울, 거울, 뒤집, 반전, 왼 쪽, 오른 쪽
      layout, zoom, rotate
    `,
  ],
  ['layer', words`사진, 이미지, 스티커, 모자이크, 블러, 가려 [줘주], picture, image, sticker`],
  ['effect', words`효과(?!음), effects?`],
  ['clip', words`썸네일, 표지, 엔딩, 로고, thumbnail, cover, logo`],
  ['looks', words`꾸며, 꾸미`],
];
const SUGGESTIONS = 2;
/** Requests for a shorter clip, such as 「30초로 줄여줘」, which don't say what to remove. */
const SHORTER = words`길이, 길어(?!지), 길[다네], 줄여, 줄이, 짧게, 짜리, 이내, 안으로, 맞춰, shorten, long`;

/** Returns the row that opens a tab. Some subjects of requests have a tool instead of a tab. */
const rowOfTab = (rows: readonly PaletteRow[], tab: string) =>
  rows.find(({ id }) => id === `tab:${tabFor(tab)?.id}`) ?? rows.find(({ id }) => id === `control:${tab}`);

/** Returns the tools that cut at the playhead. */
function cuttingRows(plain: string, rows: readonly PaletteRow[]): PaletteRow[] {
  const edge = edgeIn(plain);
  const ids = ['splitCut', edge === 'start' && 'trimBefore', edge === 'end' && 'trimAfter'];
  return ids.flatMap((id) => rows.find((row) => row.id === `control:${id}`) ?? []);
}

/** 「끝에 구독 화면 넣어줘」 */
const END_CARD = words`(끝|마지막)에 .*(화면|인사|문구|안내|시간|주소|번호) (${ADD}|나오게)`;
const DOWNLOAD = words`다운 ?받, 내려 ?받`;
/** Requests to upload. 「자막 올려줘」 isn't one: it asks to move the captions up. */
const UPLOAD = words`
  (유튜브|인스타|틱톡|쇼츠|페이스북|페북|블로그|카톡|메일|폰|카카오톡|친구|가족)\S* (바로 )?(${RAISE}|보[내낼]|공유)
  업로드
  upload
`;
/** Platform names don't refer to tools: 「틱톡에 맞게」 asks for a format. */
const PLATFORM = words`유튜브, 인스타(그램)?, 릴스, 틱톡, 페이스북, youtube, instagram, reels, tiktok`;
const DRAW = words`그려, 그리`;
/** Words that match the names of too many tools. */
const ANY_ONE = words`다른, 새로운?, 모든, 이런, 그런, 작은, 큰, (?<!내)보내, 장면`;
const VERB_END =
  /(?:(?:해|하|할|시켜|시키)(?:[줘주라래봐].*|[고자요게]|달라.*)?|[줘주].*|[고자요게]|달라.*)$/;

/** Returns the row named by one or two words of a request, with or without a Korean verb ending: 저장해줘 matches 저장. */
function rowNamed(named: string, rows: readonly PaletteRow[]): PaletteRow | undefined {
  const bare = bareWord(named);
  const forms = [bare, splitParticle(bare).stem, bare.replace(VERB_END, '')];
  const found = forms
    .filter(
      (form) =>
        /\S \S/.test(form) || (form.length > 1 && !knowsAll(form, ANY_ONE, BIG, SMALL, ADD, PLATFORM)),
    )
    .flatMap((form) => searchPalette(rows, form, []).map(({ row }) => ({ row, key: searchKey(form) })));
  const startsIn = (partsOf: (text: string) => string[]) =>
    found.find(({ row, key }) =>
      [row.name, ...row.aliases].flatMap(partsOf).some((part) => searchKey(part).startsWith(key)),
    );
  return (startsIn((text) => [text]) ?? startsIn((text) => text.split(' ')))?.row;
}

/**
 * Returns rows of the command palette that may do what a text asks for. `leaning` is the tab of the request before it,
 * which is returned when the text names no other tool: 「자막 크게 하고 폰트 바꿔줘」, but not 「자막 크게 하고 썸네일 만들어줘」.
 */
function suggestSayTabs(
  text: string,
  rows: readonly PaletteRow[],
  said: string,
  leaning?: PaletteRow,
): PaletteRow[] {
  const { quotes, around } = quotesOf(text);
  // Quoted words that occur in the clip's speech don't refer to tools: 「"소리가 좋네요"를 "음악이 좋네요"로」.
  const quotesClip = quotes.some((quote) => said.includes(quote));
  const plain = plainOf(quotesClip ? around : text);
  const others = rows
    .filter(({ id }) => id !== 'control:say')
    .toSorted((one, other) => Number(other === leaning) - Number(one === leaning));
  const control = (name: string) => rows.find(({ id }) => id === `control:${name}`);
  const typed = plain.split(/\s+/);
  const ofTabs = typed.map((word) =>
    rowOfTab(rows, TAB_NEEDLES.find(([, needle]) => has(word, needle))?.[0] ?? ''),
  );
  const cutTools = CUT_TOOLS.find(([pattern]) => has(plain, pattern))?.[1];
  if (cutTools && !ofTabs.some(Boolean)) return cutTools.flatMap((name) => control(name) ?? []);
  // 「컷 추가해줘」 and 「컷 넘어갈 때」 mention cuts but don't ask for cutting.
  if (isTrimText(plain) && !has(plain, ADD, BETWEEN_CUTS)) return cuttingRows(plain, rows);
  const found = [
    has(plain, START_OVER) && control('history'),
    has(plain, UNDO) && control('undo'),
    // Without a connected account, the video is exported here and uploaded by hand.
    has(plain, UPLOAD) && (control('upload') ?? control('exportOne')),
    has(plain, DOWNLOAD) && control('exportOne'),
    has(plain, BETWEEN_CUTS) && rowOfTab(rows, 'transition'),
    has(plain, END_CARD) && rowOfTab(rows, 'clip'),
    ...ofTabs,
    // Pairs such as 「자막 파일」 and 「채널 이름」 are more specific than their single words.
    ...typed.slice(1).map((word, place) => rowNamed(`${typed[place]} ${word}`, others)),
    ...typed.map((word) => rowNamed(word, others)),
  ];
  const isSaid = (word: string) => word.length > 1 && !knowsAll(word) && said.includes(word);
  if (!found.some(Boolean)) {
    if (has(plain, ADD, DRAW)) found.push(leaning ?? rowOfTab(rows, 'layer'));
    // Words that occur in the clip's speech can be changed or cut in its script.
    else if (quotesClip || stemsOf(text).some(isSaid)) found.push(leaning ?? rowOfTab(rows, 'script'));
  }
  const fitting = [...new Set(found.flatMap((row) => row || []))].slice(0, SUGGESTIONS);
  if (fitting.length > 0) return fitting;
  if (has(plain, PLATFORM))
    return [rowOfTab(rows, 'layout'), control('stageGuides')].flatMap((row) => row || []);
  if (has(plain, SECONDS, EDGE) && has(plain, REMOVE, KEEP, GRIPE)) return cuttingRows(plain, rows);
  if (leaning && !has(plain, SECONDS)) return [leaning];
  if (!has(plain, SHORTER)) return [];
  return rows.filter(({ id }) => id === 'control:trimBefore' || id === 'control:trimAfter');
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
  /** The text of the clip's captions. */
  said: string;
  /** The tab that the whole request refers to. */
  near: string | null;
  /** Replaces the general message for parts that weren't understood. */
  fallback?: string | undefined;
  /** The step that the adjustment buttons refer to. */
  adjusted?: SayStep | undefined;
}

export function sayMissLines(
  missed: readonly Missed[],
  { request, rows, said, near, fallback, adjusted }: MissContext,
): SayMissLine[] {
  const tabRows = (tabs: readonly (string | null | undefined)[]) =>
    tabs.flatMap((tab) => (tab && rowOfTab(rows, tab)) || []);
  const lines = missed.map(({ step, why: checked }) => {
    let why = checked ?? MISS_TEXTS.unread;
    let go = tabRows(registered('intents').find(({ id }) => id === step.intent)?.tabs ?? []);
    if (step.intent === 'unknown') {
      const { reason } = step.args;
      const own = isTrimText(plainOf(step.text)) ? [] : tabRows([ownTabOf(step)]);
      why = reason ? REASON_TEXTS[reason] : own.length > 0 ? MISS_TEXTS.byHand : (fallback ?? why);
      if (step === adjusted) why = MISS_TEXTS.byChip;
      go = own.length > 0 || reason ? own : tabRows([near ?? step.near]);
      const leans = !near && (step.near === 'caption' || step.near === 'title');
      const leaning = leans && own.length === 0 && !reason ? go[0] : undefined;
      // A request not to do something needs no suggestion.
      if ((go.length === 0 || leaning) && reason !== 'not') {
        // In 「효과음 뿅 하고 넣어줘」 a part alone doesn't name the tool, but the whole request does.
        const isBare = !leaning && knowsAll(plainOf(step.text), ADD);
        const named = isBare ? [] : suggestSayTabs(step.text, rows, said, leaning);
        go = named.length > 0 ? named : suggestSayTabs(request, rows, said);
      }
      if (why === MISS_TEXTS.unread && go.length > 0) why = MISS_TEXTS.near;
    }
    const isWhole = foldSayText(step.text) === foldSayText(request) && why !== WHY_TEXTS.tooLong;
    return {
      line: isWhole ? '' : SAY_TEXTS.quote(step.text),
      why,
      go: go.map(({ id, kind, name }) => ({ id, label: kind === 'tab' ? SAY_TEXTS.goTo(name) : name })),
    };
  });
  // Trimming both ends may fail with the same message, which is shown once.
  return lines.filter(
    ({ line, why }, at) => lines.findIndex((other) => other.line === line && other.why === why) === at,
  );
}
