import { useEffect, useState } from 'react';
import { isFillLayout } from '#geometry/aspects.ts';
import { same } from '#shared/project/checks/fields.ts';
import { MAX_VIDEO_ZOOM, MIN_VIDEO_ZOOM } from '#shared/project/project-types.ts';
import { useAuth } from '#ui/account/auth-store.ts';
import { designCommand, useDesign } from '#ui/editor/looks/edit-look.ts';
import { FRAME_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { LookSlider } from '#ui/editor/looks/look-slider.tsx';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { choicesOf, Segmented } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { FACE_MAX_ZOOM } from '#vision/framing/face-framing.ts';
import type { PersonSpot } from '#vision/requests.ts';
import { Hint } from '../controls.tsx';
import styles from '../frame.module.css';
import { BARS_TEXTS, FACE_TEXTS, TALK_TEXTS } from '../ko-frame.ts';
import { showsSeveral } from './face-search.ts';
import { actions } from './open-actions.ts';

export function FaceFollow() {
  const { faceFollow = 'off', faceZoomMax = FACE_MAX_ZOOM, layout } = useDesign();
  const { busy, ratio } = useStore(actions, (state) => state);
  const running = busy === 'voices' ? TALK_TEXTS.running : FACE_TEXTS.running;
  const off = busy !== null && running;
  return (
    <PanelSection
      title={FACE_TEXTS.title}
      aside={busy === 'faces' ? FACE_TEXTS.progress(ratio) : busy === 'voices' && running}
    >
      <Segmented
        label={FACE_TEXTS.title}
        value={faceFollow}
        choices={choicesOf(FACE_TEXTS.modes, FACE_TEXTS.modeHelp)}
        disabled={busy !== null}
        onChange={actions.setFaceFollow}
      />
      {faceFollow !== 'off' && (
        <LookSlider
          label={FACE_TEXTS.maxZoom}
          value={faceZoomMax}
          min={MIN_VIDEO_ZOOM}
          max={MAX_VIDEO_ZOOM}
          step={0.05}
          off={isFillLayout(layout) ? FACE_TEXTS.filled : null}
          name="faceZoomMax"
          commandFor={(zoom) => designCommand({ faceZoomMax: zoom })}
        >
          {FRAME_TEXTS.times(faceZoomMax)}
        </LookSlider>
      )}
      <div className={styles.chips}>
        {(['speaker', 'talk'] as const).map((kind) => (
          <Button
            key={kind}
            off={off}
            title={FACE_TEXTS.layoutHelp[kind]}
            onClick={() => actions.runLayout(kind)}
          >
            {FACE_TEXTS[kind]}
          </Button>
        ))}
        <Button
          off={off}
          busy={busy === 'product'}
          title={FACE_TEXTS.layoutHelp.product}
          onClick={actions.findProduct}
        >
          {FACE_TEXTS.product}
        </Button>
        <PreciseTalk off={off} />
      </div>
      {(busy === 'faces' || busy === 'voices') && (
        <div className={styles.running}>
          <ProgressBar percent={ratio === null ? null : 100 * ratio} label={running} />
          {(ratio !== null || busy === 'voices') && (
            <Button kind="quiet" onClick={actions.stop}>
              {FACE_TEXTS.stop}
            </Button>
          )}
        </div>
      )}
      {busy === null && <People />}
    </PanelSection>
  );
}

export function QueuedTalkRow() {
  const ratio = useStore(actions, (state) => state.ratio);
  const progress = { percent: ratio === null ? null : 100 * ratio, label: TALK_TEXTS.queued };
  return (
    <StatusRow text={TALK_TEXTS.queued} progress={progress}>
      <Button kind="quiet" onClick={actions.stop}>
        {FACE_TEXTS.stop}
      </Button>
    </StatusRow>
  );
}

/** Shown only while the server offers this to the user. */
function PreciseTalk({ off }: { off: string | false }) {
  const signedIn = useAuth()?.signedIn;
  const [isOffered, setOffered] = useState(false);
  useEffect(() => {
    if (signedIn) void qxDesktop!.shorts.speakers.available().then(({ ok }) => setOffered(ok));
  }, [signedIn]);
  if (!signedIn || !isOffered) return null;
  return (
    <Button off={off} title={TALK_TEXTS.preciseHelp} onClick={actions.labelSpeakersPrecisely}>
      {TALK_TEXTS.precise}
    </Button>
  );
}

function People() {
  const clipId = useEditor(({ clip }) => clip?.id);
  const manyIn = useStore(actions, (state) => state.manyIn);
  const hasSeveral = useEditor(({ clip }) => clip && showsSeveral(clip, manyIn));
  const followed = useEditor(({ clip }) => clip?.segments.find((cut) => cut.followPick)?.followPick);
  const found = useStore(actions, (state) => state.found);
  useEffect(() => {
    if (clipId && hasSeveral) void actions.findPeople();
  }, [clipId, hasSeveral]);
  if (!found || found.clipId !== clipId || found.people.length < 2) return null;

  const row = (
    label: string,
    isChosen: (person: PersonSpot) => boolean,
    pick: (person: PersonSpot) => void,
  ) => (
    <>
      <Hint>{label}</Hint>
      <div className={styles.chips}>
        {found.people.map((person, index) => (
          <Button
            key={person.id}
            aria-label={`${label}: ${FACE_TEXTS.person(index + 1)}`}
            icon={person.thumb && <img className={styles.face} src={person.thumb} alt="" />}
            pressed={isChosen(person)}
            onClick={() => pick(person)}
          >
            {index + 1}
          </Button>
        ))}
      </div>
    </>
  );
  return (
    <>
      {row(FACE_TEXTS.follow, ({ cx, cy, h }) => same(followed, { cx, cy, h }), actions.followPerson)}
      {row(FACE_TEXTS.pair, (person) => found.pair.includes(person), actions.pickTalkPerson)}
    </>
  );
}

export function SourceBars() {
  const { sourceCrop } = useDesign();
  const busy = useStore(actions, (state) => state.busy);
  const off = busy !== null && busy !== 'bars' && FACE_TEXTS.running;
  return (
    <PanelSection
      title={BARS_TEXTS.title}
      aside={
        sourceCrop ? (
          <Button className={styles.besideTitle} onClick={actions.keepSourceBars}>
            {BARS_TEXTS.keep}
          </Button>
        ) : (
          <Button
            off={off}
            busy={busy === 'bars'}
            className={styles.besideTitle}
            onClick={actions.cropSourceBars}
          >
            {BARS_TEXTS.find}
          </Button>
        )
      }
    />
  );
}
