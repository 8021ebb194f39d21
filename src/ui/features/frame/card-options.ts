// The five options of the video card, and which of them can't be on together.
import type { VideoCard } from '#shared/project/project-types.ts';

/** What each option sets. */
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

/** A soft edge has no line that a border or a frame could follow. What is on can always be turned off. */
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

/** In a wide frame the title's room has to be asked for. It is no look, and joins any of them. */
export function withTitleRoom({ titleRoom, ...looks }: VideoCard, on: boolean): VideoCard | null {
  if (on) return { ...looks, titleRoom: true };
  return Object.keys(looks).length > 0 ? looks : null;
}
