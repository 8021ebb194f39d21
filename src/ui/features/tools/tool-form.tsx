import { CircleCheck, FolderOpen } from 'lucide-react';
import { useEffect, useState } from 'react';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { clamp } from '#shared/numbers.ts';
import { tenthsText } from '#shared/time-text.ts';
import {
  AUDIO_FORMATS,
  COMPRESS_LEVELS,
  CONVERT_FORMATS,
  CROP_ASPECTS,
  type Tool,
  type ToolOptions,
  toolLacks,
} from '#shared/video-tools.ts';
import { cropWindow, placeOfFaces } from '#templates/tools/crop-window.ts';
import type { PickedVideo, SavedFile } from '#templates/tools/requests.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented, Slider } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { RangeSlider } from '#ui/kit/controls/range-slider.tsx';
import { TimeField } from '#ui/kit/controls/time-field.tsx';
import { VideoStill } from '#ui/kit/films/video-still.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { CHOICE_WORDS, TOOL_TEXTS, TOOL_WORDS } from './ko-tools.ts';
import styles from './tools.module.css';
import { broken, failureOf, revealFile, runTool, stopTool, tools } from './tools-store.ts';

const CHOICES = {
  compress: { field: 'level', values: COMPRESS_LEVELS },
  convert: { field: 'format', values: CONVERT_FORMATS },
  crop: { field: 'aspect', values: CROP_ASPECTS },
  audio: { field: 'format', values: AUDIO_FORMATS },
};

/** In tenths of a second. The last tenth may reach past the video's end, so two are needed to keep a whole one. */
const TRIM_GAP = 2;
/** Shows the last frame that is kept, because the frame at the end itself is removed. */
const LAST_KEPT_SECONDS = 0.05;

interface TrimProps {
  range: ToolOptions['trim'];
  video: PickedVideo;
  onChange(range: ToolOptions['trim']): void;
}

function TrimRange({ range: { start, end }, video, onChange }: TrimProps) {
  const { token, durationSeconds: length, width, height } = video;
  const [from, to, max] = [Math.round(start * 10), Math.round(end * 10), Math.ceil(length * 10)];
  const change = (next: { from: number; to: number }) =>
    onChange({ start: next.from / 10, end: next.to / 10 });
  const tenths = (seconds: number, least: number, most: number) =>
    clamp(Math.round(seconds * 10), least, most);
  const edges = [
    { name: TOOL_TEXTS.start, at: start },
    { name: TOOL_TEXTS.end, at: end - LAST_KEPT_SECONDS },
  ];
  return (
    <>
      <div className={styles.edges}>
        {edges.map(({ name, at }) => (
          <figure key={name} style={{ aspectRatio: `${width} / ${height}` }}>
            <VideoStill src={createMediaProtocolUrl(token)} at={at} />
            <figcaption>{name}</figcaption>
          </figure>
        ))}
      </div>
      <RangeSlider
        labels={{ from: TOOL_TEXTS.start, to: TOOL_TEXTS.end }}
        from={from}
        to={to}
        max={max}
        gap={TRIM_GAP}
        textOf={(value) => tenthsText(value / 10)}
        onChange={change}
      />
      <div className={styles.line}>
        <TimeField
          label={TOOL_TEXTS.start}
          seconds={start}
          onSend={(typed) => change({ from: tenths(typed, 0, to - TRIM_GAP), to })}
        />
        –
        <TimeField
          label={TOOL_TEXTS.end}
          seconds={end}
          onSend={(typed) => change({ from, to: tenths(typed, from + TRIM_GAP, max) })}
        />
        <p className="figures">{TOOL_TEXTS.keeps(tenthsText(Math.min(end, length) - start))}</p>
      </div>
    </>
  );
}

interface CropProps {
  crop: ToolOptions['crop'];
  video: PickedVideo;
  onChange(crop: ToolOptions['crop']): void;
}

/** Shows which part of the picture stays. It begins where the faces are, and the user can move it. */
function CropPreview({ crop, video, onChange }: CropProps) {
  const { token, durationSeconds, width, height } = video;
  const [faces, setFaces] = useState<readonly Box[] | null>(null);
  useEffect(() => {
    let isWanted = true;
    void qxDesktop!.shorts.tools
      .faces({ token })
      .catch(broken)
      .then((answer) => isWanted && setFaces(answer.ok ? answer.faces : []));
    return () => {
      isWanted = false;
    };
  }, [token]);
  const videoAspect = width! / height!;
  const place = crop.place ?? placeOfFaces(faces ?? [], videoAspect, crop.aspect);
  const { x, y, w, h } = cropWindow(videoAspect, crop.aspect, place);
  const percent = (share: number) => `${100 * share}%`;
  return (
    <>
      <div className={styles.edges}>
        <figure style={{ aspectRatio: videoAspect }}>
          <VideoStill src={createMediaProtocolUrl(token)} at={durationSeconds / 2} />
          {faces || crop.place !== undefined ? (
            <div
              className={styles.kept}
              style={{ left: percent(x), top: percent(y), width: percent(w), height: percent(h) }}
            />
          ) : (
            <figcaption role="status">{TOOL_TEXTS.lookingForFaces}</figcaption>
          )}
        </figure>
      </div>
      {Math.min(w, h) < 1 && (
        <div className={styles.line}>
          <span>{TOOL_TEXTS.kept}</span>
          <Slider
            label={TOOL_TEXTS.kept}
            value={place}
            min={0}
            max={1}
            step={0.01}
            onChange={(next) => onChange({ ...crop, place: next })}
          />
        </div>
      )}
    </>
  );
}

export function ToolForm({ tool, video }: { tool: Tool; video: PickedVideo }) {
  const isRunning = useStore(tools, ({ run }) => run !== null);
  const options = useStore(tools, (state) => state.options);
  const setOptions = (next: Partial<ToolOptions>) => tools.set({ options: { ...options, ...next } });
  const lack = toolLacks(tool, video);
  if (lack) return <PanelState kind="off" title={failureOf({ reason: lack }).text} />;

  const words = TOOL_WORDS[tool];
  const chosen = String(Object.values(options[tool])[0]);
  return (
    <section className={styles.form}>
      <h2>{words.about}</h2>
      {tool === 'trim' ? (
        <TrimRange range={options.trim} video={video} onChange={(trim) => setOptions({ trim })} />
      ) : (
        <div className={styles.line}>
          <Segmented
            label={words.option}
            value={chosen}
            choices={CHOICES[tool].values.map((value) => ({ value, label: CHOICE_WORDS[value]!.label }))}
            onChange={(value) => setOptions({ [tool]: { [CHOICES[tool].field]: value } })}
          />
          <p>{CHOICE_WORDS[chosen]?.note}</p>
        </div>
      )}
      {tool === 'crop' && (
        <CropPreview crop={options.crop} video={video} onChange={(crop) => setOptions({ crop })} />
      )}
      <div className={styles.line}>
        <Button
          kind="main"
          size="large"
          off={isRunning && TOOL_TEXTS.waitForRun}
          onClick={() => runTool(tool, options[tool])}
        >
          {words.run}
        </Button>
      </div>
    </section>
  );
}

export function RevealButton({ file }: { file: SavedFile }) {
  return (
    <Button icon={<FolderOpen size={15} />} onClick={() => revealFile(file)}>
      {TOOL_TEXTS.reveal}
    </Button>
  );
}

export function RunLine({ video }: { video: PickedVideo }) {
  const { run, result, outcome } = useStore(tools, (state) => state);
  if (run) {
    const percent = run.ratio === null ? null : runningPercent(run.ratio * 100);
    return (
      <div className={styles.run}>
        <div>
          <strong className="figures">
            {TOOL_TEXTS.running} {percent !== null && `${percent}%`}
          </strong>
          <ProgressBar percent={percent} label={TOOL_TEXTS.running} />
        </div>
        <Button onClick={stopTool}>{TOOL_TEXTS.stop}</Button>
      </div>
    );
  }
  if (!result) return <OutcomeLine outcome={outcome} />;
  return (
    <div className={styles.run} role="status">
      <CircleCheck size={20} />
      <div>
        <strong>{TOOL_TEXTS.done}</strong>
        <p className="figures">
          {result.name} · {sizeText(video.sizeBytes)} → {sizeText(result.sizeBytes)}
        </p>
      </div>
      <RevealButton file={result} />
    </div>
  );
}
