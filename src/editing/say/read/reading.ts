import type { SayArgs, SayIntent, SayReason, SayStep } from '#shared/say-types.ts';

/** What a reader answers: a step that has yet to be given its clause, unless it brings a part of it. */
export type Reading = { [Name in SayIntent]: Omit<SayStep<Name>, 'text'> & { text?: string } }[SayIntent];

export const reading = <Name extends SayIntent>(intent: Name, args: SayArgs[Name]) =>
  ({ intent, args }) as Reading;

export const unknown = (reason?: SayReason) => reading('unknown', reason ? { reason } : {});

export const isKnown = ({ intent }: Pick<SayStep, 'intent'>) => intent !== 'unknown';
