// The painters and sounds that features have registered, for the life of one stage.
import type { Size } from '#shared/render/render-types.ts';
import type { PlayheadState } from '#ui/editor/playhead.ts';
import type { Loaded } from '#ui/places/feature.ts';
import { registered } from '#ui/places/register.ts';
import { reportFailure } from '#ui/places/report-failure.ts';
import type { PaintedMoment, StageClip, StageHost } from '#ui/places/stage-parts.ts';
import { fitSurface, type Surface } from './draw-plan.ts';

interface StageGuestsOptions extends StageHost {
  /** Another sound is there, which waits for the clip. */
  onSound(): void;
  /** The stage no longer shows all that the film will hold. Told once for each guest. */
  onFailure(): void;
}

export function createStageGuests({ invalidate, onSound, onFailure }: StageGuestsOptions) {
  let isEnded = false;
  const failed = new Set<string>();
  const fail = (id: string, error: unknown) => {
    if (failed.has(id) || isEnded) return;
    failed.add(id);
    reportFailure(`stage ${id}`, error);
    onFailure();
  };

  /** Loads guests; the answered function visits those that have come, in order, and goes on behind one that throws. */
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
    /** `top` gets the size of `frame` when a painter asks for it, and is hidden when none does. */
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
