/** Turns one transition into tweens. Photo windows fade at their place. The board is never pushed, wiped or turned. */
import { finiteNumber, positiveOr } from '#shared/numbers.ts';
import { fadeIn, fadeOut, r3, tween } from '../kit/board.ts';
import type { ThemeTokens, TransitionId } from '../plan/stage-plan.ts';
import type { Tween } from '../stage-nodes.ts';

export const TRANSITIONS: readonly TransitionId[] = [
  'dissolve',
  'soft-zoom',
  'beat-cut',
  'card-rise',
  'light-pass',
];

const SOFT_ZOOM = 1.03;
const PUNCH = 1.025;

export interface TransitionOptions {
  /** True when a chapter card leaves. */
  quickOut?: boolean;
  /** True when the next scene has only text. */
  textIn?: boolean;
  /** Distance in pixels from the board's centre at which the light is outside. */
  lightTravel?: number;
  /** True when the kind of scene changes between photos, text and card. */
  swap?: boolean;
  /** True when one photo fades into the paper before the next one appears. */
  dip?: boolean;
  /** When changing to text, the time at which the old scene disappears. */
  cutAt?: number;
}

type Role = 'layer' | 'text' | 'zoom' | 'card' | 'light';
/** The tweens for the nodes of each role, on one side of the transition. */
type Moves = Partial<Record<Role, ((key: string) => Tween[]) | false>>;
type Form = (moment: Moment) => { outgoing: Moves; incoming: Moves };

interface Moment extends TransitionOptions {
  id: TransitionId;
  t0: number;
  sec: number;
  theme: ThemeTokens;
}

export const roleOf = (key: string) => (/-(text|zoom|card|light)$/.exec(key)?.[1] ?? 'layer') as Role;

export function checkTransition(id: TransitionId): void {
  if (!TRANSITIONS.includes(id)) throw new Error(`transition-id:${id}`);
}

/** Returns how long the old scene stays after the transition has begun. */
export function overlapOf(id: TransitionId, seconds: number): number {
  checkTransition(id);
  return id === 'beat-cut' ? 0 : r3(Math.max(0, finiteNumber(seconds) ?? 0));
}

const punchOf = ({ punch }: ThemeTokens) => (punch && punch > 1 ? punch : PUNCH);

/** Returns the largest enlargement of a picture inside its cell by any transition. */
export const largestSettle = (theme: ThemeTokens) => Math.max(SOFT_ZOOM, punchOf(theme));

const cardRise = (key: string, { t0, sec }: Moment) => tween(key, 'y', [40, 0], t0, sec, 'power3.out');

/**
 * Returns the movements that belong to this kind of transition, whether or not the kind of scene changes. Brighter
 * light would make the photo look foggy.
 */
function ownMoves({ id, t0, sec, lightTravel }: Moment): Moves {
  const travel = positiveOr(lightTravel, 220);
  return {
    zoom: id === 'soft-zoom' && ((key) => [tween(key, 'scale', [SOFT_ZOOM, 1], t0, 1.4 * sec, 'power2.out')]),
    light:
      id === 'light-pass' &&
      ((key) => [
        tween(key, 'opacity', [0, 0.5], t0, 0.4 * sec),
        tween(key, 'opacity', [0.5, 0], t0 + 0.6 * sec, 0.4 * sec),
        tween(key, 'x', [-travel, travel], t0, sec),
      ]),
  };
}

const beatCut: Form = ({ t0, theme }) => {
  const gone = (key: string) => [fadeOut(key, t0, 0, 'linear')];
  return {
    outgoing: { layer: gone, text: gone },
    incoming: {
      layer: (key) => [fadeIn(key, t0, 0, 'linear')],
      zoom: (key) => [tween(key, 'scale', [punchOf(theme), 1], t0, 0.6, 'expo.out')],
    },
  };
};

/**
 * A photo behind a card, or a verse over a face, looks muddy. So scenes of different kinds overlap for only about one
 * frame.
 */
const swap: Form = (moment) => {
  const { t0, textIn } = moment;
  const cut = textIn ? finiteNumber(moment.cutAt) : null;
  return {
    outgoing: { layer: (key) => [fadeOut(key, Math.max(t0, cut ?? t0), cut === null ? 0.05 : 0, 'linear')] },
    incoming: {
      ...ownMoves(moment),
      layer: (key) => [fadeIn(key, t0, textIn ? 0 : 0.1, 'linear')],
      card: (key) => [cardRise(key, moment)],
    },
  };
};

const dip: Form = ({ t0, sec }) => ({
  outgoing: { layer: (key) => [fadeOut(key, t0, 0.5 * sec)] },
  incoming: { layer: (key) => [fadeIn(key, t0 + 0.38 * sec, 0.62 * sec)] },
});

const blend: Form = (moment) => {
  const { id, t0, sec } = moment;
  const quick = moment.quickOut || id === 'card-rise';
  const textIn = moment.textIn && !quick;

  function leavingShare(): number {
    if (id === 'card-rise') return 0.2;
    if (quick) return 0.25;
    if (textIn) return 0.35;
    return id === 'light-pass' ? 0.55 : 0.6;
  }

  function arrival(key: string): Tween {
    if (id === 'card-rise') return fadeIn(key, t0, 0.2 * sec);
    if (id === 'light-pass')
      return quick ? fadeIn(key, t0, 0.3 * sec) : fadeIn(key, t0 + 0.15 * sec, 0.5 * sec);
    if (textIn) return fadeIn(key, t0, 0.25 * sec);
    return moment.theme.feel === 'calm'
      ? fadeIn(key, t0, 0.8 * sec)
      : fadeIn(key, t0, 0.7 * sec, 'power2.out');
  }

  return {
    outgoing: {
      // Texts leave first, so that two never overlap. In front of bare paper they stay longer, because a frame would
      // otherwise be empty.
      text: !textIn && ((key) => [fadeOut(key, t0, Math.min(0.35, 0.45 * sec))]),
      layer: (key) => [fadeOut(key, t0, leavingShare() * sec)],
      zoom: id === 'soft-zoom' && ((key) => [tween(key, 'scale', [1, SOFT_ZOOM], t0, sec)]),
      card: (key) => [tween(key, 'y', [0, -14], t0, sec, 'power2.inOut')],
    },
    incoming: {
      ...ownMoves(moment),
      layer: (key) => [arrival(key)],
      card:
        id === 'card-rise' && ((key) => [cardRise(key, moment), fadeIn(key, t0, 0.2 * sec, 'power2.out')]),
    },
  };
};

function formOf(moment: Moment): Form {
  if (moment.id === 'beat-cut') return beatCut;
  if (moment.swap) return swap;
  return moment.dip ? dip : blend;
}

export function transitionTweens(
  id: TransitionId,
  outKeys: readonly string[],
  inKeys: readonly string[],
  at: number,
  seconds: number,
  theme: ThemeTokens,
  options: TransitionOptions = {},
): Tween[] {
  checkTransition(id);
  const moment = {
    ...options,
    id,
    theme,
    t0: r3(finiteNumber(at) ?? 0),
    sec: Math.max(0.2, finiteNumber(seconds) ?? 0),
  };
  const { outgoing, incoming } = formOf(moment)(moment);
  const moved = (keys: readonly string[], moves: Moves) =>
    keys.flatMap((key) => {
      const move = moves[roleOf(key)];
      return move ? move(key) : [];
    });
  return [...moved(outKeys, outgoing), ...moved(inKeys, incoming)];
}
