import { AudioLines, Crop, FileVideo, Image, Repeat, Scissors, Shrink } from 'lucide-react';
import type { ReactNode } from 'react';
import { clockText } from '#shared/time-text.ts';
import { TOOLS } from '#shared/video-tools.ts';
import type { PickedVideo } from '#templates/tools/requests.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { PanelState, Tabs } from '#ui/kit/controls/panel.tsx';
import { useFileDrop } from '#ui/kit/pointer/use-file-drop.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { boardOf } from './board/board-store.ts';
import { ThumbnailBoard } from './board/thumbnail-board.tsx';
import { BOARD_TEXTS, TOOL_TEXTS, TOOL_WORDS } from './ko-tools.ts';
import { RunLine, ToolForm } from './tool-form.tsx';
import styles from './tools.module.css';
import { dropVideo, failureOf, pickVideo, type ToolTab, tools } from './tools-store.ts';

const ICONS: Record<ToolTab, ReactNode> = {
  compress: <Shrink size={15} />,
  convert: <Repeat size={15} />,
  trim: <Scissors size={15} />,
  crop: <Crop size={15} />,
  audio: <AudioLines size={15} />,
  thumbnail: <Image size={15} />,
};

const TABS = [
  ...TOOLS.map((value) => ({ value, label: TOOL_WORDS[value].name })),
  { value: 'thumbnail' as const, label: BOARD_TEXTS.name },
].map((tab) => ({ ...tab, icon: ICONS[tab.value] }));

function factsOf({ durationSeconds, width, height, hasAudio, sizeBytes }: PickedVideo): string {
  const picture = width ? `${width}×${height}` : TOOL_TEXTS.soundOnly;
  const facts = [clockText(durationSeconds), picture, sizeText(sizeBytes), !hasAudio && TOOL_TEXTS.silent];
  return facts.filter(Boolean).join(' · ');
}

function pickFor(tab: ToolTab): void {
  tools.set({ tab });
  void pickVideo();
}

function VideoTools({ video }: { video: PickedVideo }) {
  const tab = useStore(tools, (state) => state.tab);
  const thumbnail = video.width ? (
    <ThumbnailBoard board={boardOf(video)} />
  ) : (
    <PanelState kind="off" title={failureOf({ reason: 'no-video' }).text} />
  );
  return (
    <>
      <Tabs label={TOOL_TEXTS.tools} value={tab} tabs={TABS} onChange={(next) => tools.set({ tab: next })} />
      {tab === 'thumbnail' ? thumbnail : <ToolForm tool={tab} video={video} />}
      {tab !== 'thumbnail' && <RunLine video={video} />}
    </>
  );
}

export function ToolsScreen() {
  const video = useStore(tools, (state) => state.video);
  const isPicking = useStore(tools, (state) => state.isPicking);
  const isRunning = useStore(tools, (state) => state.run !== null);
  const pickOutcome = useStore(tools, (state) => state.pickOutcome);
  const isOver = useFileDrop(([file]) => file && dropVideo(file)) && !isRunning;
  return (
    <div className={styles.screen}>
      <header className={styles.head}>
        <div>
          <h1>{TOOL_TEXTS.title}</h1>
          {!video && <p>{TOOL_TEXTS.hint}</p>}
        </div>
        {video && (
          <div className={styles.video} data-over={isOver || undefined}>
            <FileVideo size={18} />
            <strong title={video.name}>{video.name}</strong>
            <span className="figures">{factsOf(video)}</span>
            <Button busy={isPicking} off={isRunning && TOOL_TEXTS.waitForRun} onClick={pickVideo}>
              {TOOL_TEXTS.another}
            </Button>
          </div>
        )}
      </header>
      {video ? (
        <>
          <OutcomeLine outcome={pickOutcome} />
          <VideoTools key={video.token} video={video} />
        </>
      ) : (
        <>
          <div className={styles.zone} data-over={isOver || undefined}>
            <strong>{TOOL_TEXTS.drop}</strong>
            <Button kind="main" size="large" busy={isPicking} onClick={pickVideo}>
              {TOOL_TEXTS.pick}
            </Button>
            {pickOutcome ? <OutcomeLine outcome={pickOutcome} /> : <p>{TOOL_TEXTS.kinds}</p>}
          </div>
          <ul className={styles.offer}>
            {TABS.map(({ value, label, icon }) => (
              <li key={value}>
                <Button kind="quiet" icon={icon} onClick={() => pickFor(value)}>
                  {label}
                </Button>
              </li>
            ))}
          </ul>
        </>
      )}
    </div>
  );
}
