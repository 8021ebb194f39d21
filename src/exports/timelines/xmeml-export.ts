/**
 * Writes the cuts as XMEML 5, which Premiere Pro and DaVinci Resolve can read: one video track and one audio track,
 * linked in pairs.
 */
import { clamp, roundTo } from '#shared/numbers.ts';
import type { EditPoint } from './edit-cuts.ts';
import { type EditTimelineInput, escapeXml, pathUrlOf, timelineOf } from './timeline.ts';

type MediaType = 'video' | 'audio';

/** `opening` is the element's name, possibly with attributes. The children must already be XML. */
const tag = (opening: string, ...children: string[]) =>
  `<${opening}>${children.join('')}</${opening.split(' ')[0]}>`;

/** One element for each field, in the given order. */
const fields = (values: Record<string, string | number>) =>
  Object.entries(values)
    .map(([name, value]) => `<${name}>${typeof value === 'number' ? value : escapeXml(value)}</${name}>`)
    .join('');

const parameter = (name: string, values: Record<string, string | number>) =>
  tag('parameter authoringApp="PremierePro"', fields({ parameterid: name, name }), fields(values));

const timeRemap = (speed: number, mediatype: MediaType) =>
  tag(
    'filter',
    tag(
      'effect',
      fields({ name: 'Time Remap', effectid: 'timeremap', effectcategory: 'motion', effecttype: 'motion' }),
      fields({ mediatype }),
      parameter('variablespeed', { valuemin: 0, valuemax: 1, value: 0 }),
      parameter('speed', { valuemin: -100_000, valuemax: 100_000, value: roundTo(speed * 100, 4) }),
      parameter('reverse', { value: 'FALSE' }),
      parameter('frameblending', { value: 'FALSE' }),
    ),
  );

/** The source frames of a cut. With another speed they are divided by it, and limited to the length of the source. */
function itemFrames({ in: from, out, start, end, speed }: EditPoint, sourceFrames: number) {
  if (!speed) return { duration: sourceFrames, from, out };
  const duration = Math.max(1, Math.round(sourceFrames / speed));
  const spedFrom = clamp(Math.round(from / speed), 0, Math.max(0, duration - (end - start)));
  return { duration, from: spedFrom, out: spedFrom + end - start };
}

const itemId = (mediatype: MediaType, number: number) => `clipitem-${mediatype[0]}${number}`;

const link = (mediatype: MediaType, clipindex: number) =>
  tag(
    'link',
    fields({ linkclipref: itemId(mediatype, clipindex), mediatype, trackindex: 1, clipindex }),
    mediatype === 'audio' ? fields({ groupindex: 1 }) : '',
  );

export function buildXmeml(input: EditTimelineInput): string {
  const timeline = timelineOf(input);
  const { sourceName, sourceFrames, width, height, audioChannels } = timeline;
  const { timebase, ntsc } = timeline.rate;
  const rate = tag('rate', fields({ timebase, ntsc: ntsc ? 'TRUE' : 'FALSE' }));
  const sound = tag('samplecharacteristics', fields({ depth: 16, samplerate: timeline.sampleRate }));

  const file = tag(
    'file id="file-1"',
    fields({ name: sourceName, pathurl: pathUrlOf(input.sourcePath) }),
    rate,
    fields({ duration: sourceFrames }),
    tag(
      'media',
      tag('video', tag('samplecharacteristics', rate, fields({ width, height }))),
      tag('audio', sound, fields({ channelcount: audioChannels })),
    ),
  );

  const item = (mediatype: MediaType, point: EditPoint, number: number) => {
    const { duration, from, out } = itemFrames(point, sourceFrames);
    return tag(
      `clipitem id="${itemId(mediatype, number)}"`,
      fields({ name: sourceName, enabled: 'TRUE', duration }),
      rate,
      fields({ start: point.start, end: point.end, in: from, out }),
      mediatype === 'video' && number === 1 ? file : '<file id="file-1"/>',
      mediatype === 'audio' ? tag('sourcetrack', fields({ mediatype, trackindex: 1 })) : '',
      point.speed ? timeRemap(point.speed, mediatype) : '',
      link('video', number),
      link('audio', number),
    );
  };
  const track = (mediatype: MediaType) =>
    tag('track', timeline.points.map((point, place) => item(mediatype, point, place + 1)).join(''));

  const picture = tag('samplecharacteristics', rate, fields({ width, height, pixelaspectratio: 'square' }));
  const sequence = tag(
    'sequence id="sequence-1"',
    fields({ name: timeline.name, duration: timeline.totalFrames }),
    rate,
    tag('timecode', rate, fields({ string: '00:00:00:00', frame: 0, displayformat: 'NDF' })),
    tag(
      'media',
      tag('video', tag('format', picture), track('video')),
      tag('audio', fields({ numOutputChannels: audioChannels }), tag('format', sound), track('audio')),
    ),
  );
  return `<?xml version="1.0" encoding="UTF-8"?>\n<!DOCTYPE xmeml>\n${tag('xmeml version="5"', sequence)}\n`;
}
