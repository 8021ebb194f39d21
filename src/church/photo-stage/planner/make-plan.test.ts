import { describe, expect, it } from 'vitest';
import type { Box } from '#geometry/crop-framing.ts';
import { pick, type Random, seededRandom } from '#layers/effects/seeded-random.ts';
import { buildStage } from '../builder/build-stage.ts';
import { TRANSITIONS } from '../builder/transitions.ts';
import { DECOR_FILES } from '../decor/decor-files.ts';
import { textWidth } from '../kit/text-block.ts';
import { PARTS } from '../parts/parts.ts';
import { checkPlan } from '../plan/check-plan.ts';
import { emptyContent, type PhotoCell, type PhotoContent, TEXT_LIMITS } from '../plan/photo-content.ts';
import { ZERO_HASH } from '../plan/photo-look.ts';
import type { StagePlan } from '../plan/stage-plan.ts';
import { PHOTO_TEMPLATES, templateOf } from '../plan/templates.ts';
import { createMoments, type Moment } from '../runtime/moments.ts';
import { allNodes, type BuiltStage, type NodeSpec } from '../stage-nodes.ts';
import { valuesAt } from '../testing/values-at.ts';
import { arrangeMedia, type Look } from './arrange.ts';
import { makePlan } from './make-plan.ts';
import type { Beats } from './schedule.ts';

/** `time` is a day and time in August 2025, such as "01T09:00:00". */
function look(file: string, time: string | null, more: Partial<Look> = {}): Look {
  const takenAt = time && `2025-08-${time}`;
  const measures = {
    luma: 0.5,
    tone: { u: 0, v: 0, sat: 0.3 },
    sharp: 0.5,
    hash: ZERO_HASH,
    faces: [],
    person: null,
  };
  return {
    id: file,
    file,
    kind: 'photo',
    width: 2160,
    height: 1440,
    taken: takenAt?.slice(0, 10) ?? null,
    takenAt,
    ...measures,
    ...more,
  };
}

function clip(duration: number, motionAt: (second: number) => number, cuts: number[] = []): Partial<Look> {
  const motion = Array.from({ length: Math.ceil(duration * 4) }, (_, index) => motionAt(index / 4));
  return {
    kind: 'video',
    video: { duration, width: 1920, height: 1080, hasAudio: true, motion, cuts, faces: [] },
  };
}

const cellsOf = (looks: Look[], changes: Record<string, Partial<PhotoCell>> = {}) =>
  looks.map(({ file, kind }) => ({ id: file, kind, ...changes[file] }));

function planned(
  template: string,
  looks: Look[],
  more: Partial<PhotoContent> = {},
  music: Beats | null = null,
) {
  const content = { ...emptyContent(1), title: '수련회', media: cellsOf(looks), ...more };
  return makePlan({ looks, content, theme: templateOf(template).theme, music });
}

const outline = ({ scenes }: StagePlan) =>
  scenes.map(({ part, media }) => [part, ...media.map(({ id }) => id)].join(' '));

const stageOf = (plan: StagePlan, looks: Look[]) =>
  buildStage(plan, Object.fromEntries(looks.map(({ file }) => [file, { photo: file }])), { decorBase: '' });

const TWO_DAYS = [
  look('late', '02T19:00:00'),
  look('undated', null),
  ...['00', '04', '09', '12', '15'].map((second) => look(second, `01T09:00:${second}`)),
  look('noon', '02T12:00:00'),
];

describe('the planner', () => {
  it('orders by time, joins bursts and marks a new day, until the user reorders', () => {
    const story = planned('scrapbook', TWO_DAYS, { verse: '기뻐하라' });
    expect(outline(story).join(', ')).toBe(
      'open-title, trio 00 04 09, pair 12 15, chapter, single noon, single late, single undated, quote, close',
    );
    expect(story.scenes.slice(3, 6).map(({ enter }) => enter)).toEqual([
      'card-rise',
      'dissolve',
      'soft-zoom',
    ]);
    expect(story.scenes[3]!.texts.map(({ text }) => text)).toEqual(['8월 2일', '2025년', '토요일']);
    expect(outline(planned('retreat', TWO_DAYS.slice(0, 3), { reordered: true })).join(', ')).toBe(
      'open-photo late, bleed undated, chapter, bleed 00, close 00',
    );
  });

  it('marks years where a card for every day would crowd the film', () => {
    const life = Array.from({ length: 12 }, (_, index) =>
      look(`${index}`, null, { taken: `${1990 + 10 * (index >> 2)}-0${1 + (index % 4)}-01` }),
    );
    const cards = planned('memorial', life).scenes.filter(({ part }) => part === 'chapter');
    expect(cards.map(({ texts }) => texts[0]!.text)).toEqual(['2000년', '2010년']);
  });

  it('sets twins and small copies aside until they are taken back, but nobody else at the same wall', () => {
    const looks = [
      look('dull', '01T09:00:00', { hash: 'ff0000000000003f' }),
      look('sharp', '01T09:00:09', { hash: 'ff00000000000000', sharp: 0.9 }),
      look('other', '01T09:00:09', { hash: 'ff00000000007f00' }),
      look('next person', '01T09:00:30', { hash: 'ff00000000000000' }),
      look('card', null, { hash: '00ff000000000000' }),
      look('next card', null, { hash: '00ff000000000000' }),
      look('copy', null, { hash: '00ff000000000000', width: 720, height: 480 }),
    ];
    const aside = (changes = {}) =>
      arrangeMedia(looks, { media: cellsOf(looks, changes), reordered: false }).aside.map(
        ({ cell, like }) => [cell.id, like],
      );
    expect(aside()).toEqual([
      ['dull', 'sharp'],
      ['copy', 'card'],
    ]);
    expect(aside({ dull: { kept: true }, copy: { kept: true } })).toEqual([]);
  });

  it('cuts nobody short on a full board, and keeps captions off faces', () => {
    const face = (x: number, y: number, w = 0.1, h = 0.15) => ({ x, y, w, h });
    const faces = {
      lake: [],
      low: [face(0.05, 0.82)],
      high: [face(0.45, 0.25)],
      near: [face(0.31, 0.14, 0.37, 0.72)],
    };
    const looks = Object.entries(faces).map(([file, faces]) => look(file, null, { faces }));
    const media = cellsOf(looks).map((cell) => ({ ...cell, caption: '함께 웃은 첫날 저녁' }));
    const { scenes } = planned('retreat', looks, { media, aspect: '16:9' });
    const bleeds = scenes.filter(({ part }) => part === 'bleed');
    expect(bleeds.map(({ capTop, media, texts }) => [media[0]!.fit, capTop, texts[0]!.text])).toEqual([
      ['cover', undefined, '함께 웃은 첫날 저녁'],
      ['cover', true, '함께 웃은 첫날 저녁'],
      ['cover', undefined, '함께 웃은 첫날 저녁'],
      ['contain', undefined, '함께 웃은\n첫날 저녁'],
    ]);
  });

  it('shows a photo whole of which a full board would hide most', () => {
    const looks = [look('lake', null), look('tower', null, { width: 1440, height: 1920 })];
    const fits = (aspect: '9:16' | '16:9') => {
      const shown = planned('retreat', looks, { aspect }).scenes.flatMap(({ media }) => media);
      return ['lake', 'tower'].map((file) => shown.find(({ id }) => id === file)!.fit);
    };
    expect([fits('16:9'), fits('9:16')]).toEqual([
      ['cover', 'contain'],
      ['contain', 'cover'],
    ]);
  });

  it('gives a photo its own frame that would lose much in the window, or somebody beside others', () => {
    const faces = [{ x: 0.1, y: 0.3, w: 0.5, h: 0.4 }];
    const looks = [
      look('lake', '01T09:00:00'),
      look('tower', '01T10:00:00', { width: 1440, height: 1920 }),
      look('mother', '01T11:00:00', { faces }),
      look('father', '01T11:00:02', { faces }),
    ];
    const { scenes } = planned('feast', looks, { aspect: '16:9' });
    const shapes = scenes.flatMap(({ part, media }) =>
      media.map(({ id, rect }) => [part, id, ((rect.w * 1920) / (rect.h * 1080)).toFixed(2)]),
    );
    expect(shapes).toEqual([
      ['single', 'lake', '1.67'],
      ['single', 'tower', '0.75'],
      ['single', 'mother', '1.67'],
      ['single', 'father', '1.67'],
    ]);
  });

  it('puts title and closing words where they hide nobody, on paper if need be', () => {
    // On a wide board, the face in this vertical photo appears much lower than in the photo.
    const portrait = look('portrait', '01T09:00:00', {
      width: 1440,
      height: 1920,
      faces: [{ x: 0.36, y: 0.12, w: 0.24, h: 0.23 }],
    });
    const opened = (...looks: Look[]) => outline(planned('retreat', looks, { aspect: '16:9' })).join(', ');
    expect(opened(portrait, look('lake', '01T10:00:00'))).toBe(
      'open-photo lake, bleed portrait, bleed lake, close lake',
    );
    expect(opened(portrait)).toBe('open-title, bleed portrait, close');
  });

  it("takes a clip's liveliest stretch without a cut, or the user's, with its sound unless that is off", () => {
    const looks = [
      look(
        'clip',
        null,
        clip(30, (second) => (second >= 10 && second < 20 ? 0.8 : 0.1), [13]),
      ),
    ];
    const plan = planned('scrapbook', looks);
    const { start, seconds } = plan.scenes[1]!.media[0]!.clip!;
    expect([start, Math.round(seconds)]).toEqual([13.3, 6]);
    expect(plan.sound).toEqual([{ id: 'clip', at: plan.scenes[1]!.start, start, seconds }]);
    const own = planned('scrapbook', looks, {
      media: cellsOf(looks, { clip: { span: { start: 26, seconds: 9 }, sound: false } }),
    });
    expect(own.scenes[1]!.media[0]!.clip).toEqual({ start: 26, seconds: expect.closeTo(4, 1) });
    expect(own.sound).toEqual([]);
  });

  it('turns the pages of a long verse at its own lines, and never shows two at once', () => {
    const lines = ['하나', '두울', '세엣', '네엣'].map((word) => `${word} `.repeat(15).trim());
    const plan = planned('memorial', [], { aspect: '16:9', verse: lines.join('\n') });
    const pages = plan.scenes.filter(({ part }) => part === 'quote');
    expect(pages.map(({ texts }) => texts[0]!.text.replaceAll('\n', ' '))).toEqual([
      lines.slice(0, 2).join(' '),
      lines.slice(2).join(' '),
    ]);
    const values = valuesAt(stageOf(plan, []).tweens, pages[1]!.start + 0.16);
    expect([values.get('s1')!.opacity, values.get('s2-verse-l0')!.opacity]).toEqual([0, 0]);
    const closing = valuesAt(stageOf(plan, []).tweens, plan.scenes[3]!.start + 0.16);
    expect([closing.get('s2')!.opacity, closing.get('s3-church-l0-w0')!.opacity! > 0]).toEqual([0, true]);
  });

  it('stays within the limits of a plan with any number of photos', () => {
    const looks = Array.from({ length: 900 }, (_, index) =>
      look(`${index}`, null, { taken: `2025-08-${10 + ((index >> 2) % 20)}` }),
    );
    const plan = planned('memorial', looks, { name: '김은혜' }, { bpm: 40, first: 0.4 });
    expect(checkPlan(plan, new Map(looks.map((each) => [each.file, each])))).not.toBeNull();
    expect(plan.total).toBeGreaterThan(900);
  });

  it('uses every part, transition and decor picture among its templates', () => {
    const plans = PHOTO_TEMPLATES.flatMap(({ id }) =>
      (['9:16', '16:9'] as const).map((aspect) =>
        planned(id, TWO_DAYS, { aspect, verse: '말씀', name: '이름' }),
      ),
    );
    plans.push(...[2, 3, 4].map((seed) => planned('scrapbook', TWO_DAYS, { seed })));
    const scenes = plans.flatMap((plan) => plan.scenes);
    const pictures = plans.flatMap((plan) => allNodes(stageOf(plan, TWO_DAYS).nodes).map(({ src }) => src));
    expect(new Set(scenes.map(({ part }) => part))).toEqual(new Set(Object.keys(PARTS)));
    expect(new Set(scenes.map(({ enter }) => enter))).toEqual(new Set(TRANSITIONS));
    expect(DECOR_FILES.filter((file) => !pictures.includes(file))).toEqual([]);
  });
});

function randomFilm(random: Random) {
  const upTo = (most: number) => Math.floor(random() * (most + 1));
  /** Returns texts that are blank, short or of maximum length, sometimes without spaces. */
  function text(name: keyof typeof TEXT_LIMITS): string {
    const spaces = pick(random, [0, 0.25, 0.25]);
    const length = pick(random, [0, upTo(TEXT_LIMITS[name]), TEXT_LIMITS[name]]);
    return Array.from({ length }, () => (random() < spaces ? ' ' : '가')).join('');
  }
  function face(): Box {
    const [w, h] = [0.02 + 0.5 * random() ** 3, 0.02 + 0.5 * random() ** 3];
    const edgy = () => Math.min(1, Math.max(0, 1.2 * random() - 0.1));
    return { x: edgy() * (1 - w), y: edgy() * (1 - h), w, h };
  }
  let time = Date.UTC(2025, 7, 1);
  const looks = Array.from({ length: 1 + Math.floor(100 * random() ** 2) }, (_, index) => {
    time += 1000 * pick(random, [2, 4, 60, 600, 600, 20_000]);
    const [width, height] = pick(random, [
      [2160, 1440],
      [1620, 2160],
      [1215, 2160],
      [2160, 400],
      [500, 500],
    ] as const);
    const duration = 0.2 + 40 * random() ** 2;
    const video = random() < 0.1 ? clip(duration, random, duration > 4 && random() < 0.5 ? [2.5] : []) : {};
    const seen = {
      width,
      height,
      faces: Array.from({ length: upTo(3) }, face),
      person: { x: random(), y: random() },
    };
    return look(`/p/${index}`, random() < 0.1 ? null : new Date(time).toISOString().slice(8, 19), {
      ...seen,
      ...video,
    });
  });
  const content: PhotoContent = {
    ...emptyContent(upTo(1e6)),
    media: cellsOf(looks).map((cell) => ({ ...cell, caption: random() < 0.3 ? text('caption') : '' })),
    aspect: pick(random, ['9:16', '16:9'] as const),
    palette: upTo(1),
  };
  for (const name of ['title', 'date', 'verse', 'reference', 'name', 'years', 'church'] as const)
    content[name] = text(name);
  const music = random() < 0.5 ? null : { bpm: 60 + upTo(90), first: random() };
  return { looks, content, music, theme: pick(random, PHOTO_TEMPLATES).theme };
}

/** Checks what the builder drew, at both ends of each movement. Half a pixel is allowed for rounding. */
function cellFaults(plan: StagePlan, stage: BuiltStage, looks: Look[]): string[] {
  const nodes = new Map(
    allNodes(stage.nodes).map((node) => [node.key, node.style as Record<string, number>]),
  );
  const moves = stage.tweens.filter(({ key }) => key.endsWith('-img'));
  const ends = [valuesAt(moves, 0), valuesAt(moves, plan.total)];
  return plan.scenes.flatMap(({ media, index }) =>
    media.flatMap(({ id, fit }, place) => {
      const key = `s${index}-m${place}`;
      const [cell, picture] = [nodes.get(key)!, nodes.get(`${key}-img`)!];
      return ends.flatMap((values) => {
        const { x = picture.left!, y = picture.top!, scale = 1 } = values.get(`${key}-img`) ?? {};
        const [w, h] = [picture.width! * scale, picture.height! * scale];
        const covers = x <= 0.5 && y <= 0.5 && x + w >= cell.width! - 0.5 && y + h >= cell.height! - 0.5;
        const isWhole = (face: Box) =>
          Math.min(x + face.x * w, y + face.y * h) >= -0.5 &&
          x + (face.x + face.w) * w <= cell.width! + 0.5 &&
          y + (face.y + face.h) * h <= cell.height! + 0.5;
        const { faces } = looks.find(({ file }) => file === id)!;
        return [
          ...(covers || fit === 'contain' ? [] : [`${key} is bare`]),
          ...(faces.every(isWhole) ? [] : [`${key} cuts a face`]),
        ];
      });
    }),
  );
}

/** Returns the lines of text that are visible at a moment, with their estimated widths. */
function linesIn(moment: Moment, nodes: NodeSpec[], left = 0, top = 0): (Box & { key: string })[] {
  return nodes.flatMap((node) => {
    if (!moment.has(node)) return [];
    const style = node.style as Record<string, number>;
    const [x, y] = [left + style.left!, top + style.top!];
    if (node.text === '“') {
      const size = style.fontSize!;
      return [
        {
          key: node.key,
          x: x + style.width! / 2 - 0.25 * size,
          y: y + 0.08 * size,
          w: size / 2,
          h: 0.3 * size,
        },
      ];
    }
    if (!node.cls?.startsWith('t ')) return linesIn(moment, node.children ?? [], x, y);
    return node.children!.map(({ key, text, children, style: { height } }, index) => {
      const tracking = Number.parseFloat(String(node.style.letterSpacing ?? 0));
      const w = textWidth(text ?? children!.map((word) => word.text).join(' '), style.fontSize!, tracking);
      const share = { left: 0, center: 0.5, right: 1 }[node.style.textAlign as 'left'];
      return {
        key,
        x: x + share * (style.width! - w),
        y: y + index * Number(height),
        w,
        h: Number(height) - 1,
      };
    });
  });
}

function textFaults(plan: StagePlan, stage: BuiltStage): string[] {
  const moments = createMoments(stage);
  const meet = (one: Box, other: Box) =>
    one.x < other.x + other.w &&
    other.x < one.x + one.w &&
    one.y < other.y + other.h &&
    other.y < one.y + one.h;
  return plan.scenes.flatMap(({ start, seconds, part }) => {
    const lines = part === 'name-plate' ? [] : linesIn(moments.at(start + 0.7 * seconds), stage.nodes);
    return lines.flatMap((line, index) => {
      const isInside =
        Math.min(line.x, line.y, plan.width - line.x - line.w, plan.height - line.y - line.h) >= 0;
      const met = lines.slice(0, index).filter((other) => meet(line, other));
      return [
        ...(isInside ? [] : [`${line.key} runs off`]),
        ...met.map(({ key }) => `${line.key} meets ${key}`),
      ];
    });
  });
}

function timeFaults(plan: StagePlan, looks: Look[], music: Beats | null): string[] {
  const scenes = plan.scenes.filter(({ part }) => part !== 'name-plate');
  return scenes.flatMap(({ start, seconds, media: [cell], index }) => {
    const next = scenes[index + 1];
    const beat = music && index > 0 ? ((start - music.first) * music.bpm) / 60 : 0;
    const video = looks.find(({ file }) => file === cell?.id)?.video;
    const span = cell?.clip;
    const shown = seconds + (!next || next.enter === 'beat-cut' ? 0 : next.enterSeconds);
    return Object.entries({
      'is off the beat': Math.abs(beat - Math.round(beat)) > 0.003,
      'is too short a close': !next && seconds < 5,
      'goes beyond its clip': span && span.start + span.seconds > video!.duration + 0.002,
      'holds a cut': span && video!.cuts.some((cut) => cut > span.start && cut < span.start + span.seconds),
      'outlasts its span': span && span.seconds > 2.2 && Math.round(span.seconds * 30) < shown * 30 - 0.02,
    }).flatMap(([fault, isThere]) => (isThere ? `s${index} ${fault}` : []));
  });
}

it('makes of random sets plans that pass, build, cover their cells, keep faces whole and texts apart', () => {
  for (let seed = 1; seed <= 100; seed++) {
    const film = randomFilm(seededRandom(seed));
    const plan = makePlan(film);
    expect(
      checkPlan(plan, new Map(film.looks.map((each) => [each.file, each]))),
      `set ${seed}`,
    ).not.toBeNull();
    const stage = stageOf(plan, film.looks);
    const keys = allNodes(stage.nodes).map(({ key }) => key);
    expect(new Set(keys).size).toBe(keys.length);
    const shown = new Set(plan.scenes.flatMap(({ media }) => media.map(({ id }) => id)));
    expect(shown.size, `set ${seed}`).toBe(film.looks.length);
    const faults = [
      ...cellFaults(plan, stage, film.looks),
      ...textFaults(plan, stage),
      ...timeFaults(plan, film.looks, film.music),
    ];
    expect
      .soft(faults, `set ${seed} ${plan.aspect} ${plan.theme.decor.light} ${plan.theme.feel}`)
      .toEqual([]);
  }
});
