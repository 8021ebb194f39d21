import { type CSSProperties, useEffect, useMemo, useRef, useState } from 'react';
import { mediaSrc } from '#shared/media-src.ts';
import { clamp } from '#shared/numbers.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import {
  CAROUSEL_MAX,
  type CarouselAspect,
  carouselRenderPayload,
  isOtherScene,
} from '#shared/render/carousel.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { showOutput } from '#ui/editor/films/show-output.ts';
import { useClipAnswer } from '#ui/editor/films/use-clip-answer.ts';
import { editor, useClip } from '#ui/editor/project/editor-store.ts';
import { useTimingWait } from '#ui/editor/timing/use-timing-wait.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented, Slider } from '#ui/kit/controls/fields.tsx';
import { type Outcome, OutcomeLine } from '#ui/kit/controls/form.tsx';
import { ProgressBar, Spinner } from '#ui/kit/controls/progress.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { rejectionText } from '#ui/kit/words/ko-reasons.ts';
import styles from './carousel.module.css';
import { carouselResultLine, carouselSceneSeconds } from './carousel-scenes.ts';
import { CAROUSEL_TEXTS as TEXTS } from './ko-carousel.ts';

const FIRST_COUNT = 5;
/** Waits for the slider to rest, so that no stills are made for counts it only passes. */
const REST_MS = 150;

/** Captions are divided differently on each aspect. */
const askRowsIn = (aspect: CarouselAspect) => (payload: RenderPayload) =>
  qxDesktop!.shorts.getCaptionRows(carouselRenderPayload(payload, aspect));

type Still = { url: string } | { note: string };

/** Small stills of the scenes, by second. They are drawn one after another, and only while they are needed. */
function useStills(clipId: string, aspect: CarouselAspect, seconds: readonly number[]) {
  const [stills, setStills] = useState<Record<string, Still>>({});
  useEffect(() => {
    let isWanted = true;
    const timer = setTimeout(async () => {
      const payload = buildPayload(editor.get().project, clipId);
      for (const atSourceSecond of seconds) {
        if (!payload || !isWanted) return;
        const still = await qxDesktop!.shorts
          .renderFrame({ ...carouselRenderPayload(payload, aspect), frameKind: 'photo', atSourceSecond })
          .then(
            (frame): Still =>
              'sourceSecond' in frame && isOtherScene(atSourceSecond, frame.sourceSecond)
                ? { note: TEXTS.cutOut }
                : { url: frame.frameUrl },
            (): Still => ({ note: TEXTS.noStill }),
          );
        setStills((known) => ({ ...known, [`${aspect} ${atSourceSecond}`]: still }));
      }
    }, REST_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [clipId, aspect, seconds]);
  return (second: number) => stills[`${aspect} ${second}`];
}

export function CarouselDialog({ onClose }: { onClose(): void }) {
  const clip = useClip();
  const [aspect, setAspect] = useState<CarouselAspect>('4:5');
  const [count, setCount] = useState(FIRST_COUNT);
  const [saving, setSaving] = useState<{ done: number; total: number; stops?: true } | null>(null);
  const [outcome, setOutcome] = useState<(Outcome & { first?: string }) | null>(null);
  const askRows = useMemo(() => askRowsIn(aspect), [aspect]);
  const captions = useClipAnswer(askRows).value?.rows;
  const seconds = useMemo(() => carouselSceneSeconds(clip, count, captions), [clip, count, captions]);
  const waitsFor = useTimingWait();
  const stillAt = useStills(clip.id, aspect, seconds);
  const { carousel } = qxDesktop!.shorts;
  /** Aborts the preparation. Once the core has the clip, the export itself has to be stopped. */
  const preparing = useRef<AbortController>(null);

  const save = async () => {
    const total = seconds.length;
    preparing.current = new AbortController();
    setOutcome(null);
    setSaving({ done: 0, total });
    const unsubscribe = carousel.onProgress(({ done }) => setSaving((run) => run && { ...run, done }));
    try {
      const payload = await makeJobs.readyPayload(preparing.current.signal);
      if (!payload) return;
      const answer = await carousel
        .save({ payload: carouselRenderPayload(payload, aspect), aspect, seconds, title: clip.title })
        .catch(() => ({ ok: false, reason: 'failed', count: 0 }) as const);
      setOutcome(carouselResultLine(answer, total));
    } catch (error) {
      setOutcome({ text: rejectionText(error), failed: true });
    } finally {
      unsubscribe();
      setSaving(null);
    }
  };
  const stop = async () => {
    preparing.current?.abort();
    if ((await carousel.cancel()).ok) setSaving((run) => run && { ...run, stops: true });
  };

  const actions = saving ? (
    <Button busy={saving.stops} onClick={() => void stop()}>
      {TEXTS.stop}
    </Button>
  ) : (
    <>
      {outcome?.first && <Button onClick={() => void showOutput(outcome.first!)}>{TEXTS.showFolder}</Button>}
      <Button kind="main" data-start onClick={() => void save()}>
        {TEXTS.save(seconds.length)}
      </Button>
    </>
  );

  return (
    <Dialog title={TEXTS.title} wide onClose={saving ? undefined : onClose} actions={actions}>
      <p>{TEXTS.lead}</p>
      <div className={styles.choices}>
        <span>{TEXTS.aspect}</span>
        <Segmented
          label={TEXTS.aspect}
          value={aspect}
          choices={TEXTS.aspects}
          disabled={saving !== null}
          onChange={setAspect}
        />
        <span>{TEXTS.count}</span>
        <div className={styles.count}>
          <Slider
            label={TEXTS.count}
            value={count}
            min={1}
            max={CAROUSEL_MAX}
            disabled={saving !== null}
            onChange={setCount}
          />
          <span className="figures">{TEXTS.pages(count)}</span>
        </div>
      </div>
      <ol className={styles.stills} style={{ '--columns': clamp(seconds.length, 3, 5) } as CSSProperties}>
        {seconds.map((second, place) => {
          const still = stillAt(second);
          return (
            <li key={second} style={{ aspectRatio: aspect.replace(':', '/') }}>
              {!still && <Spinner />}
              {still &&
                ('url' in still ? <img src={mediaSrc(still.url)} alt={TEXTS.page(place + 1)} /> : still.note)}
              <b>{place + 1}</b>
            </li>
          );
        })}
      </ol>
      <div className={styles.state}>
        {saving && (
          <>
            <ProgressBar percent={(100 * saving.done) / saving.total} label={TEXTS.saving} />
            <span className="figures">{waitsFor ?? TEXTS.progress(saving.done, saving.total)}</span>
          </>
        )}
        <OutcomeLine outcome={outcome} />
      </div>
    </Dialog>
  );
}
