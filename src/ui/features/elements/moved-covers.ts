// Burned-in subtitles stay covered when the picture under their covers moves.
import type { Box } from '#geometry/crop-framing.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { BlurLayer, Project } from '#shared/project/project-types.ts';
import { bandsUnder } from './cover-layers.ts';
import { coversOfClip } from './cover-subtitles.ts';

type Place = Box & { from: number; to: number };

/** A band is read back from a rounded box, and the background enlarges what that loses. */
const NEAR = 0.006;

const placeOf = ({ x, y, w, h, from, to }: Place): Place => ({ x, y, w, h, from, to });
const liesOn = (one: Place, other: Place) =>
  (['x', 'y', 'w', 'h'] as const).every((side) => Math.abs(one[side] - other[side]) < NEAR) &&
  one.from === other.from &&
  one.to === other.to;

/** Only covers that all lie where they were put follow their band; those that the user has moved stay. */
export function moveCovers(before: Project, after: Project, clipId: string): EditCommand[] {
  const [clip, next] = [before, after].map(({ clips }) => clips.find(({ id }) => id === clipId));
  const payload = buildPayload(before, clipId);
  const { width = 0, height = 0 } = before.source ?? {};
  if (!clip || !next || !payload || width <= 0 || height <= 0) return [];

  const commands: EditCommand[] = [];
  let blurs = (clip.design.layers ?? []).filter((layer): layer is BlurLayer => layer.kind === 'blur');
  for (const blur of blurs) {
    if (!blurs.includes(blur)) continue;
    for (const band of bandsUnder(blur, blur.from, { width, height }, payload)) {
      const covers = coversOfClip(before, clip, band).map((cover) =>
        blurs.find((other) => liesOn(other, cover)),
      );
      if (!covers.includes(blur) || covers.includes(undefined)) continue;
      const moved = coversOfClip(after, next, band);
      for (const [index, cover] of covers.entries()) {
        const place = moved[index];
        const which = { clipId, layerId: cover!.id };
        if (place) commands.push({ type: 'update-layer', ...which, patch: placeOf(place) });
        else commands.push({ type: 'remove-layer', ...which });
      }
      for (const layer of moved.slice(covers.length)) commands.push({ type: 'add-layer', clipId, layer });
      blurs = blurs.filter((other) => !covers.includes(other));
      break;
    }
  }
  return commands;
}
