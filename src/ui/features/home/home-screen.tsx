import { useEffect } from 'react';
import type { ProjectRow } from '#projects/requests.ts';
import { isChurch } from '#shared/edition.ts';
import { SignInPrompt } from '#ui/features/intake/sign-in-prompt.tsx';
import { SourceIntake } from '#ui/features/intake/source-intake.tsx';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { useFileDrop } from '#ui/kit/pointer/use-file-drop.ts';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { go, type Place } from '#ui/places/place.ts';
import { Slot } from '#ui/places/placed.tsx';
import { drafts } from './draft-store.ts';
import styles from './home.module.css';
import { intake, projectList as list, signInGate } from './home-store.ts';
import { HOME, PROJECT } from './ko-home.ts';
import { ProjectList } from './project-list-view.tsx';
import { SampleGallery, SampleLine } from './sample-gallery.tsx';

const NOTICE_MS = 8000;
/** From this number of own projects on, samples are shown smaller. */
const MANY_PROJECTS = 4;

const open = ({ id, clipCount }: Pick<ProjectRow, 'id' | 'clipCount'>) =>
  go({ screen: clipCount > 0 ? 'editor' : 'road', projectId: id });
const pick = ({ id }: ProjectRow) => go({ screen: 'road', projectId: id });

export function HomeScreen({ place }: { place: Place }) {
  const { busy, coming, sampleFailed } = useStore(intake, (state) => state);
  const isOver = useFileDrop(intake.dropFile);
  const held = useStore(jobs, (state) => state.held);
  const drafted = useStore(drafts, ({ state }) => state?.drafts.at(-1));
  // The list changes when a job has ended or a draft was made. A press of the home row reads anew, too.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => void list.refresh(), [held, drafted, place]);
  const count = useStore(list, (state) => state.rows?.length);
  const samples = {
    onTry: (id: string) => void intake.trySample(id),
    busy: busy === 'sample',
    failed: sampleFailed,
    disabled: busy !== false,
  };
  return (
    <>
      <div className={styles.start}>
        <Slot name="home-top" props={{}} />
        <h1>{isChurch() ? HOME.churchTitle : HOME.title}</h1>
        <SourceIntake intake={intake} isOver={isOver} />
        <Slot name="home-intake" props={{}} failure="none" />
      </div>
      <Slot name="home-tiles" props={{}} />
      <ProjectList list={list} onOpen={open} onPick={pick} />
      {/* The projects come first. If samples came first, they would move when the projects load. */}
      {count !== undefined &&
        (count > MANY_PROJECTS ? (
          <SampleLine {...samples} />
        ) : (
          <SampleGallery {...samples} openingId={coming} />
        ))}
      <ListNotice />
      <SignInPrompt gate={signInGate} />
    </>
  );
}

/** Shows the outcome of a deletion, and asks whether to delete unused videos, too. */
function ListNotice() {
  const notice = useStore(list, (state) => state.notice);
  const offer = useStore(list, (state) => state.offer);
  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(list.hush, NOTICE_MS);
    return () => clearTimeout(timer);
  }, [notice]);
  if (!notice) return null;
  const clean = { label: PROJECT.cleanSources, onClick: () => void list.cleanSources() };
  return <Toast {...notice} action={offer ? clean : undefined} />;
}
