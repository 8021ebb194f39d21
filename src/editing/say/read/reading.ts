import type { SayArgs, SayIntent, SayReason, SayStep } from '#shared/say-types.ts';

/**
 * A step as a reader returns it. The caller adds the clause as its `text`, unless the reader gives only a part of it.
 */
export type Reading = { [Name in SayIntent]: Omit<SayStep<Name>, 'text'> & { text?: string } }[SayIntent];

export const reading = <Name extends SayIntent>(intent: Name, args: SayArgs[Name]) =>
  ({ intent, args }) as Reading;

export const unknown = (reason?: SayReason) => reading('unknown', reason ? { reason } : {});

/** Whether a step takes a text or a sound out of the whole clip. */
export const takesAway = ({ intent, args }: Pick<SayStep, 'intent' | 'args'>) =>
  intent === 'bgm-remove' ||
  ('show' in args && args.show === 'off') ||
  ('percent' in args && args.percent === 0);

export const isKnown = ({ intent }: Pick<SayStep, 'intent'>) => intent !== 'unknown';
