import { type DragEvent, useEffect, useState } from 'react';
import type { ProjectRow } from '#projects/requests.ts';
import type { Intake } from '#ui/features/intake/intake.ts';
import { SourceIntake } from '#ui/features/intake/source-intake.tsx';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { Toast } from '#ui/kit/popup.tsx';
import { useStore } from '#ui/kit/store.ts';
import styles from './home.module.css';
import { AutoDraftLine, UpdateNotice, WatchLine } from './home-lines-view.tsx';
import { HomeNavRows } from './home-nav-rows.tsx';
import { HOME, PROJECT } from './ko-home.ts';
import type { ProjectList as List } from './project-list.ts';
import { ProjectList } from './project-list-view.tsx';
import { SampleGallery, SampleLine } from './sample-gallery.tsx';

const NOTICE_MS = 8000;
/** With so many of one's own, samples step aside. */
const MANY_PROJECTS = 4;

export interface HomeScreenProps {
  intake: Intake;
  list: List;
  onOpen: (project: Pick<ProjectRow, 'id' | 'clipCount'>) => void;
  onPick: (project: ProjectRow) => void;
}

export function HomeScreen({ intake, list, onOpen, onPick }: HomeScreenProps) {
  const { busy, coming, sampleFailed } = useStore(intake, (state) => state);
  const { isOver, ...drop } = useFileDrop(intake.dropFile);
  const held = useStore(jobs, (state) => state.held);
  // What waits for a project changes when one of its jobs has ended.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => void list.refresh(), [list, held]);
  const hasMany = useStore(list, (state) => (state.rows?.length ?? 0) > MANY_PROJECTS);
  const samples = {
    onTry: (id: string) => void intake.trySample(id),
    busy: busy === 'sample',
    failed: sampleFailed,
    disabled: busy !== false,
  };
  return (
    <div className={styles.screen} {...drop}>
      <nav className={styles.side} aria-label={HOME.nav}>
        <span className={styles.brand}>{document.title}</span>
        <HomeNavRows hand={{ home: () => void list.refresh() }} lit={{ home: true }} />
        <div className={styles.foot}>
          <WatchLine busy={busy !== false} onPick={intake.setLink} />
          <AutoDraftLine onOpen={(id) => onOpen({ id, clipCount: 1 })} />
          <UpdateNotice />
        </div>
      </nav>
      <main className={styles.body}>
        <div className={styles.inner}>
          <div className={styles.start}>
            <h1>{HOME.title}</h1>
            <SourceIntake intake={intake} isOver={isOver} />
          </div>
          <ProjectList list={list} onOpen={onOpen} onPick={onPick} />
          {hasMany ? <SampleLine {...samples} /> : <SampleGallery {...samples} openingId={coming} />}
        </div>
      </main>
      <ListNotice list={list} />
    </div>
  );
}

/** How a removal went, and whether the videos may go, too. */
function ListNotice({ list }: { list: List }) {
  const notice = useStore(list, (state) => state.notice);
  const offer = useStore(list, (state) => state.offer);
  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(list.hush, NOTICE_MS);
    return () => clearTimeout(timer);
  }, [list, notice]);
  if (!notice) return null;
  const clean = { label: PROJECT.cleanSources, onClick: () => void list.cleanSources() };
  return <Toast {...notice} action={offer ? clean : undefined} />;
}

/** Files may be dropped anywhere in the element that gets the handlers. */
function useFileDrop(onDrop: (files: readonly File[]) => unknown) {
  const [depth, setDepth] = useState(0);
  const holdsFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files');
  return {
    isOver: depth > 0,
    // Every element that the pointer crosses is entered and left.
    onDragEnter: (event: DragEvent) => holdsFiles(event) && setDepth((at) => at + 1),
    onDragLeave: (event: DragEvent) => holdsFiles(event) && setDepth((at) => Math.max(0, at - 1)),
    onDragOver: (event: DragEvent) => event.preventDefault(),
    onDrop: (event: DragEvent) => {
      event.preventDefault();
      setDepth(0);
      onDrop([...event.dataTransfer.files]);
    },
  };
}
