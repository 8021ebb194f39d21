import type { VideoCard } from '#shared/project/project-types.ts';

const OPTION_FIELDS = {
  round: { round: true },
  border: { border: 'auto' },
  soft: { soft: true },
  glass: { frame: 'glass' },
  phone: { frame: 'phone' },
} as const satisfies Record<string, VideoCard>;

type FrameOption = keyof typeof OPTION_FIELDS;
export const FRAME_OPTIONS = Object.keys(OPTION_FIELDS) as FrameOption[];

const isFrame = (option: FrameOption) => option === 'glass' || option === 'phone';

export const hasFrameOption = (card: VideoCard, option: FrameOption) =>
  isFrame(option) ? card.frame === option : card[option] !== undefined;

/** A soft edge can't have a border or a frame. An active option can always be switched off. */
export function frameOptionBlocked(card: VideoCard, option: FrameOption): boolean {
  if (option === 'round' || hasFrameOption(card, option)) return false;
  return Boolean(option === 'soft' ? card.border || card.frame : card.soft);
}

export function toggleVideoCardOption(card: VideoCard, option: FrameOption): VideoCard | null {
  if (frameOptionBlocked(card, option)) return card;
  const next: VideoCard = { ...card, ...OPTION_FIELDS[option] };
  if (hasFrameOption(card, option)) delete next[isFrame(option) ? 'frame' : option];
  return Object.keys(next).length > 0 ? next : null;
}

/** Sets whether a wide frame keeps room for the title. Unlike the looks, this can be combined with any option. */
export function withTitleRoom({ titleRoom, ...looks }: VideoCard, on: boolean): VideoCard | null {
  if (on) return { ...looks, titleRoom: true };
  return Object.keys(looks).length > 0 ? looks : null;
}
