/**
 * Four clocks look alike but differ. Each has its own type, so that the compiler finds a mix-up.
 * - source: seconds of the source video
 * - segment: seconds inside one cut, from its start
 * - joined: cuts laid end to end, each divided by its own rate, before the clip's speed (layers, subtitles)
 * - played: joined seconds divided by the clip's speed (clock, length meter, narration, files)
 */
declare const clock: unique symbol;
type Seconds<Name extends string> = number & { readonly [clock]?: Name };

export type SourceSeconds = Seconds<'source'>;
export type SegmentSeconds = Seconds<'segment'>;
export type JoinedSeconds = Seconds<'joined'>;
export type PlayedSeconds = Seconds<'played'>;

export function playedFromJoined(seconds: JoinedSeconds, clipSpeed: number): PlayedSeconds {
  return (seconds as number) / clipSpeed;
}

export function joinedFromPlayed(seconds: PlayedSeconds, clipSpeed: number): JoinedSeconds {
  return (seconds as number) * clipSpeed;
}
