import type { Size } from '#shared/render/render-types.ts';
import type { PlayheadState } from '#ui/editor/playing/playhead.ts';
import type { Loaded } from '#ui/places/feature.ts';
import { registered } from '#ui/places/register.ts';
import { reportFailure } from '#ui/places/report-failure.ts';
import type { PaintedMoment, StageClip, StageHost } from '#ui/places/stage-parts.ts';
import { fitSurface, type Surface } from './draw-plan.ts';

interface StageGuestsOptions extends StageHost {
  /** Called when another sound has loaded and needs the clip. */
  onSound(): void;
  /** Called once for each painter or sound that fails, because the stage then lacks a part of the export. */
  onFailure(): void;
}

export type StageGuests = ReturnType<typeof createStageGuests>;

export function createStageGuests({ invalidate, onSound, onFailure }: StageGuestsOptions) {
  let isEnded = false;
  const failed = new Set<string>();
  const fail = (id: string, error: unknown) => {
    if (failed.has(id) || isEnded) return;
    failed.add(id);
    reportFailure(`stage ${id}`, error);
    onFailure();
  };

  /**
   * Loads the registered parts. The returned function calls each loaded one in order, and continues when one throws.
   */
  function invite<Guest>(entries: readonly Loaded<(host: StageHost) => Guest>[], onCome: () => void) {
    const seats = entries.map(({ id, load }) => {
      const seat = { id, guest: null as Guest | null };
      load()
        .then((create) => {
          if (isEnded) return;
          seat.guest = create({ invalidate });
          onCome();
        })
        .catch((error) => fail(id, error));
      return seat;
    });
    return (visit: (guest: Guest) => void) => {
      for (const { id, guest } of seats) {
        try {
          if (guest) visit(guest);
        } catch (error) {
          fail(id, error);
        }
      }
    };
  }
  const eachPainter = invite(registered('painters'), invalidate);
  const eachSound = invite(registered('sounds'), onSound);

  return {
    hasPainters: registered('painters').length > 0,
    picture(source: CanvasImageSource, moment: PaintedMoment): CanvasImageSource {
      let picture = source;
      eachPainter((painter) => {
        picture = painter.picture?.(picture, moment) ?? picture;
      });
      return picture;
    },
    paint(step: 'paintCut' | 'paint', target: CanvasRenderingContext2D, moment: PaintedMoment): void {
      eachPainter((painter) => {
        if (!painter[step]) return;
        target.save();
        try {
          painter[step](target, moment);
        } finally {
          target.restore();
        }
      });
    },
    /** `top` gets the size of `frame` when a painter needs it, and is hidden otherwise. */
    paintOnTop(top: HTMLCanvasElement, frame: Size, moment: PaintedMoment): void {
      let surface: Surface | undefined;
      const target = () => {
        if (surface) return surface;
        surface = top.getContext('2d')!;
        fitSurface(surface, frame.width, frame.height);
        surface.reset();
        return surface;
      };
      eachPainter((painter) => painter.paintOnTop?.(target, moment));
      top.hidden = !surface;
    },
    follow: (clip: StageClip, head: PlayheadState) => eachSound((sound) => sound.follow(clip, head)),
    end(): void {
      eachPainter((painter) => painter.end?.());
      eachSound((sound) => sound.end());
      isEnded = true;
    },
  };
}
