/** Lists the ids of motion templates with their groups, anchors and colour themes. Draws nothing. */

import { idList, type MotionThemeId, SET_TEMPLATES, WHOLE } from '#shared/project/layers/motion-fields.ts';

export * from '#shared/project/layers/motion-fields.ts';

const MORE_GROUPS = {
  reaction: idList('bracket speech thought question-pop surprise clap handwrite doodle zoom-punch speaker'),
  scene: idList('blackout date-stamp scene-label place-band time-pass meanwhile testimony weather'),
  textfx: idList(
    'karaoke karaoke-pop typewriter glitch neon-on graffiti wave-text gold-caption marker bounce-text',
  ),
  data: idList('stat-pop stack step-progress equalizer thermo price-tag verdict'),
  cut: idList('scene-card wipe-card count-card iris-card push-card'),
  media: idList('yt-bar music-card phone-notice search-type rec-frame'),
};

const CARD_GROUPS = {
  cards: idList(`lt-clean lt-bold lt-color lt-dark lt-kicker lt-mask lt-neon lt-side lt-pill lt-stack
    profile-card post-card community-post desktop-notice live-badge hashtag-row link-card specs-list qna-card
    memo-card`),
  charts: idList(`big-stat bar-race combo-chart dual-line pie half-donut gauge rings h-bars stacked-bars area
    dots radar waffle people before-after rank-badge score-card scope kpi-row`),
  words: idList(
    'fact-check pop-burst callout-words code-type big-quote definition number-list pros-cons myth-fact tip-card',
  ),
};

const NAME_GROUPS = { names: idList('nt-two-line nt-underline nt-tab nt-tail nt-corner nt-glass nt-hand') };

/** Groups in the picker's order. They say what a template is for, not which drawer draws it. */
export const MOTION_GROUPS = Object.freeze({
  info: idList(`name-tag name-bar news-ticker breaking location date key-points checklist quote term question
    summary-3 toc tip source footnote step warning`),
  chart: idList('counter donut bars line-chart funnel flow venn timeline vs progress'),
  emphasis: idList('circle underline arrow magnifier stamp-o stamp-x wait box-mark'),
  social: idList('subscribe like comment chat follow bell'),
  structure: idList('intro outro chapter board countdown'),
  fun: idList(
    'shout whisper sweat punch echo burst flap osd headline postit flashback sparkle chips extrude blocks polaroid',
  ),
  set: SET_TEMPLATES,
  ...MORE_GROUPS,
  ...CARD_GROUPS,
  ...NAME_GROUPS,
});
export type MotionGroup = keyof typeof MOTION_GROUPS;

export const MOTION_TEMPLATES: readonly string[] = Object.freeze(Object.values(MOTION_GROUPS).flat());

/** Templates with their anchor at the top left, although others in their groups are centred. */
const TOP_LEFT = idList(`speaker scene-label weather yt-bar music-card phone-notice lt-clean lt-bold lt-color
  lt-dark lt-kicker lt-mask lt-neon lt-side lt-pill lt-stack desktop-notice live-badge`);

/** For these templates, the layer's position is their centre. For all others it is their top-left corner. */
export const CENTERED_TEMPLATES: readonly string[] = Object.freeze([
  ...MOTION_GROUPS.emphasis,
  ...idList('countdown shout whisper sweat punch echo burst sparkle extrude'),
  ...SET_TEMPLATES,
  ...Object.values({ ...MORE_GROUPS, ...CARD_GROUPS })
    .flat()
    .filter((id) => !WHOLE.includes(id) && !TOP_LEFT.includes(id)),
]);

/** Colours as `#rrggbb`: the background plate, the text on it, the highlight, and pale secondary text. */
interface MotionTheme {
  bg: string;
  fg: string;
  accent: string;
  sub: string;
}

export const MOTION_THEMES: Readonly<Record<MotionThemeId, MotionTheme>> = Object.freeze({
  white: { bg: '#ffffff', fg: '#14161c', accent: '#ff3b30', sub: '#6b7280' },
  ink: { bg: '#14161c', fg: '#ffffff', accent: '#ffd23f', sub: '#c9ced6' },
  yellow: { bg: '#ffd23f', fg: '#14161c', accent: '#14161c', sub: '#5b4a00' },
  red: { bg: '#e53935', fg: '#ffffff', accent: '#ffd23f', sub: '#ffe0e0' },
  blue: { bg: '#1e6fff', fg: '#ffffff', accent: '#ffd23f', sub: '#dbe7ff' },
});
