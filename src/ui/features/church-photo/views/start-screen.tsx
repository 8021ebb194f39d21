/*
 * Begins a photo film from new files, from a work that was left unsaved or from a recent recipe.
 * All three go through begin, which closes the present work, fills a fresh one and, if that
 * succeeds, opens it, puts it in handed.work and goes to the work screen. That shared slot decides
 * who lives on: leaving this screen closes its work unless it was handed over, and coming back
 * takes the handed work up again while its job still runs.
 */
import { Images, Trash2 } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { RecipeRow } from '#church/photo/requests.ts';
import { templateOf } from '#church/photo-stage/plan/templates.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { answered, church } from '#ui/features/church-thumbs/core-calls.ts';
import { dateText } from '#ui/features/home/home-lines.ts';
import { projectList } from '#ui/features/home/home-store.ts';
import intake from '#ui/features/intake/intake.module.css';
import { tellMade } from '#ui/features/scratch/made-news.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { classes } from '#ui/kit/controls/classes.ts';
import { OutcomeLine, useAnswer } from '#ui/kit/controls/form.tsx';
import { useArmed } from '#ui/kit/controls/use-armed.ts';
import { useFileDrop } from '#ui/kit/pointer/use-file-drop.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { go, placeNow } from '#ui/places/place.ts';
import { droppedPaths, pickedPaths } from '../flow/files-in.ts';
import { readRecipe } from '../flow/recipe.ts';
import { createWork, handed, keepUnsaved, type UnsavedWork, unsavedWorks, type Work } from '../flow/work.ts';
import { START, WORK } from '../ko-photo.ts';
import { JobProgress, jobTitle, NoticeBox } from './job-views.tsx';
import styles from './start.module.css';

/** The photos first become a project. The user has asked for a film, so that is made wherever he is by now. */
export const newWork = () =>
  createWork(async (project, isAwaited) => {
    const projectId = project.id;
    // When the project is still awaited, the editor opens on it. Otherwise the user stays where he
    // is and just the project list is refreshed.
    if (isAwaited) go({ screen: 'editor', projectId });
    else void projectList.refresh();
    const film = await makeJobs.exportOneClip({}, { project, clip: project.clips[0]! });
    // The place is read after the export, because the user may have moved meanwhile. He is told of
    // the film only if there is one and he isn't looking at its project.
    if (film && placeNow().projectId !== projectId) tellMade(projectId, project.name);
  });

/** The film that is being made belongs to the work that was left. */
const firstWork = () => (handed.work?.store.get().job ? handed.work : newWork());

/** Reads the recent recipes with their titles. Returns null when they can't be listed. */
async function readRecent(): Promise<{ rows: (RecipeRow & { title: string })[] | null }> {
  // A list that can't be read gives null and not an empty array, so that Recent can tell a failure
  // from having no recipes.
  const listed = await answered(church().photoRecipes());
  if (!listed.ok) return { rows: null };
  // The rows lack a title, so every recipe is loaded for it. The loads run side by side, and
  // Promise.all keeps the order of the list.
  const rows = listed.recipes.map(async (row) => {
    const loaded = await answered(church().photoRecipeLoad({ projectId: row.projectId }));
    // A recipe that doesn't load, can't be read or has a blank title gets the general name, so it
    // stays in the list.
    return { ...row, title: (loaded.ok && readRecipe(loaded.json)?.content.title.trim()) || WORK.unnamed };
  });
  return { rows: await Promise.all(rows) };
}

function Recent({ onOpen }: { onOpen: (projectId: string) => void }) {
  const [recent] = useAnswer(readRecent);
  // Nothing is drawn before the answer is there or when the list is empty. Rows of null pass this
  // check, because their length is undefined, and reach the failure line below.
  if (!recent || recent.rows?.length === 0) return null;
  if (!recent.rows) return <OutcomeLine outcome={{ text: START.unlisted, failed: true }} />;
  return (
    <section className={styles.recent} aria-label={START.recent}>
      <h3>{START.recent}</h3>
      <p>{START.recentHint}</p>
      <ul>
        {recent.rows.map(({ projectId, title, cover, templateId, savedAt }) => (
          <li key={projectId}>
            <button type="button" aria-label={START.reopen(title)} onClick={() => onOpen(projectId)}>
              <span>{cover ? <img src={cover} alt="" draggable={false} /> : <Images size={24} />}</span>
              <strong>{title}</strong>
              <small>{`${templateOf(templateId).label} · ${dateText(savedAt, new Date())}`}</small>
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}

/** Read once the view is mounted, because the screen that is being left closes its work only then. */
const readUnsaved = async () => unsavedWorks();

function Unsaved({ onOpen }: { onOpen: (work: UnsavedWork) => void }) {
  const [works, setWorks] = useAnswer(readUnsaved);
  // Deleting takes two clicks. The first arms the row by its id, and the button that really
  // deletes then replaces the bin in that row alone.
  const [armed, arm] = useArmed('[data-forget]');
  if (!works?.length) return null;

  // The rows come from a local answer and not from a store, so the list has to be read again after
  // the change.
  function forget(id: string): void {
    keepUnsaved(id);
    setWorks(unsavedWorks());
  }

  return (
    <section className={styles.recent} aria-label={START.unsaved}>
      <h3>{START.unsaved}</h3>
      <ul>
        {works.map((work) => {
          const { content, templateId } = work.recipe;
          const title = content.title.trim() || WORK.unnamed;
          return (
            <li key={work.id}>
              <button type="button" aria-label={START.reopen(title)} onClick={() => onOpen(work)}>
                <span>
                  <Images size={24} />
                </span>
                <strong>{title}</strong>
                <small>{templateOf(templateId).label}</small>
              </button>
              <div data-forget>
                {armed === work.id ? (
                  <Button kind="danger" onClick={() => forget(work.id)}>
                    {START.forgetSure}
                  </Button>
                ) : (
                  <IconButton
                    label={START.forget(title)}
                    icon={<Trash2 size={15} />}
                    onClick={() => arm(work.id)}
                  />
                )}
              </div>
            </li>
          );
        })}
      </ul>
    </section>
  );
}

export function StartScreen() {
  // The function itself is passed, not its result, so a work is created once at mounting and not
  // on every render.
  const [work, setWork] = useState(firstWork);
  const job = useStore(work.store, (state) => state.job);
  const notice = useStore(work.store, (state) => state.notice);
  // A ref changes at once, while a state would change only with the next render, so two quick
  // drops could both get past the check in begin.
  const isBeginning = useRef(false);
  // Runs for the old work when a fresh one replaces it, and for the last one when the screen is
  // left. begin has closed the replaced work already, so close must bear a second call.
  useEffect(() => () => void (handed.work !== work && work.close()), [work]);

  /** Each attempt starts with a new work, so that nothing of a stopped attempt remains. */
  async function begin(fill: (fresh: Work) => Promise<boolean>): Promise<void> {
    if (isBeginning.current || job) return;
    isBeginning.current = true;
    // Closed here explicitly because the cleanup above spares a work that is still in handed.work.
    work.close();
    const fresh = newWork();
    // The fresh work is shown before it is filled, so that its progress, its stop button and its
    // notices appear during the filling.
    setWork(fresh);
    const isFilled = await fill(fresh);
    isBeginning.current = false;
    // A failed attempt keeps its work on this screen, where its notice can still be read.
    if (!isFilled) return;
    fresh.open();
    // Must come before the change of place: leaving unmounts this screen, and its cleanup would
    // close a work that isn't handed over yet.
    handed.work = fresh;
    go({ screen: 'photo-work' });
  }
  // The paths are awaited inside begin, so a second attempt is blocked while the file dialog is
  // open. At least one look is required, so if no file could be used the user stays here.
  const beginWith = (paths: Promise<string[]>) =>
    begin(async (fresh) => (await fresh.add(await paths)) && fresh.store.get().looks.length > 0);
  const isOver = useFileDrop((files) => beginWith(droppedPaths(files)));

  // The pick button checks isBeginning by itself, because pickedPaths is called before begin gets
  // to its own check and would open a second dialog.
  return (
    <div className={styles.screen}>
      <header>
        <h1>{START.title}</h1>
        <p>{START.hint}</p>
      </header>
      <div className={classes(intake.zone, styles.zone, isOver && !job && intake.over)}>
        <strong>{job ? jobTitle(job) : START.drop}</strong>
        {job ? (
          <JobProgress job={job} onStop={work.stop} />
        ) : (
          <>
            <Button kind="main" size="large" onClick={() => isBeginning.current || beginWith(pickedPaths())}>
              {START.pick}
            </Button>
            <p>{START.kinds}</p>
          </>
        )}
      </div>
      {notice && <NoticeBox notice={notice} onClose={() => work.tell(null)} />}
      {!job && (
        <>
          <Unsaved onOpen={(unsaved) => begin((fresh) => fresh.resume(unsaved))} />
          <Recent onOpen={(projectId) => begin((fresh) => fresh.reopen(projectId))} />
        </>
      )}
    </div>
  );
}
