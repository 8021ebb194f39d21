import { failed } from '#shared/answer.ts';
import { REQUEST_CHANNELS } from './bridge-table.ts';
import { OFF_ANSWERS } from './off-answers.ts';
import type { RequestFrame } from './request-frame.ts';

export type Registration = (frame: RequestFrame) => void;

/**
 * Registers every concern's channels, in the order given. What nobody registers says that it is off; the church
 * edition's channels then fail.
 */
export function registerChannels(
  frame: RequestFrame,
  registrations: Readonly<Record<string, Registration>>,
): void {
  for (const [concern, register] of Object.entries(registrations)) {
    try {
      register(frame);
    } catch (error) {
      // One broken concern doesn't keep the window from opening.
      console.error(`the channels of ${concern} are off`, error);
    }
  }
  for (const channel of REQUEST_CHANNELS) {
    if (channel.startsWith('church:') || frame.trustedShortsHandlers.has(channel)) continue;
    frame.handleFromOwnPage(channel, () =>
      channel in OFF_ANSWERS ? OFF_ANSWERS[channel] : failed('unavailable'),
    );
  }
}
