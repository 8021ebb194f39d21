import type { SourceSeconds } from '#shared/clocks.ts';

/** A video element that receives a new position only after it has reached the last one. */
export interface Deck {
  video: HTMLVideoElement;
  /** The position while paused or seeking; null while it plays. */
  goal: SourceSeconds | null;
  sent: SourceSeconds | null;
}

interface DeckOptions {
  /** Whether this deck plays, and not the one that waits for the next cut. */
  isFront(deck: Deck): boolean;
  isPlaying(): boolean;
  onPicture(): void;
  onOpen(hasPicture: boolean): void;
  onPresent(isFront: boolean): void;
}

function send(deck: Deck): void {
  const { video, goal } = deck;
  if (goal === null || video.seeking || video.readyState < HTMLMediaElement.HAVE_METADATA) return;
  deck.sent = goal;
  video.currentTime = goal;
}

export function createDeck({ isFront, isPlaying, onPicture, onOpen, onPresent }: DeckOptions): Deck {
  const video = document.createElement('video');
  const deck: Deck = { video, goal: null, sent: null };
  const arrive = () => {
    if (deck.goal !== null && deck.goal !== deck.sent) return send(deck);
    if (isPlaying() && isFront(deck)) deck.goal = null;
    onPicture();
  };
  const present = () => {
    onPresent(isFront(deck));
    video.requestVideoFrameCallback(present);
  };
  video.preload = 'auto';
  video.addEventListener('loadedmetadata', () => {
    if (isFront(deck)) onOpen(video.videoWidth > 0);
    arrive();
  });
  video.addEventListener('seeked', arrive);
  video.addEventListener('loadeddata', onPicture);
  video.addEventListener('error', () => isFront(deck) && onOpen(false));
  video.requestVideoFrameCallback(present);
  return deck;
}

/** A deck that is still seeking goes there afterwards. */
export const seekDeck = (deck: Deck, seconds: SourceSeconds) => {
  if (deck.goal === seconds) return;
  deck.goal = seconds;
  send(deck);
};

export const hasPicture = ({ seeking, readyState, videoWidth }: HTMLVideoElement) =>
  !seeking && readyState >= HTMLMediaElement.HAVE_CURRENT_DATA && videoWidth > 0;

/** Whether the deck shows the picture of this moment. */
export const isAt = ({ video, goal, sent }: Deck, seconds: SourceSeconds) =>
  goal === seconds && sent === seconds && hasPicture(video);
