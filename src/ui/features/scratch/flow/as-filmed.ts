// Shows a film's pictures in its script, so that whoever corrects it sees them and orders none of them again, and the lines
// as he has corrected them in the film.
import { correctedIn } from '#editing/scratch/made/film-lines.ts';
import { swapsOf } from '#editing/scratch/made/swap-panel.ts';
import { addPicture, setSceneLine, showChosenPicture } from '#editing/scratch/plan/plan-edits.ts';
import { isCorrected } from '#editing/script/figures.ts';
import type { Project } from '#shared/project/project-types.ts';
import { isMovie } from '#shared/scratch/ids.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { page, type Script, scratchBridge } from './page-state.ts';
import { runs, UNAVAILABLE } from './run-state.ts';
import { withFilmOrder } from './scene-previews.ts';

/** The film's pictures, with those that the user has chosen in the editor since. Null for a script without a film. */
async function filmOf(flow: string) {
  const film = await scratchBridge()
    .pictures({ flow })
    .catch(() => UNAVAILABLE);
  if (!film.ok) return null;
  const id = film.projectId;
  const loaded = id ? await qxDesktop!.project.load({ id }).catch(() => null) : null;
  const project = loaded?.ok ? (loaded.project as Project) : null;
  const lines = film.scenes.map(({ text }) => text);
  return {
    ...film,
    swaps: swapsOf(project?.source?.scratch),
    /** Null without a project, in which nothing can have been corrected. */
    lines: project && correctedIn(project, lines),
  };
}

type Film = NonNullable<Awaited<ReturnType<typeof filmOf>>>;

function withSceneOf(film: Film, script: Script, at: number): Script {
  const { id, prompt, file, isDrawn, ordered } = film.scenes[at]!;
  const { planned, filmed = {} } = script;
  // Scenes may have been taken out of the script.
  const scene = planned.plan.scenes.findIndex((each) => each.id === id);
  if (id === undefined || scene < 0) return script;
  const pictureOf = (name?: string) => {
    const picture = film.pictures.find((each) => each.file === name);
    return picture && { ...picture, scene, prompt };
  };
  const swapped = film.swaps[at]?.image;
  const own = isDrawn ? pictureOf(file) : undefined;
  const chosen = swapped === file ? undefined : pictureOf(swapped);
  const shown = chosen ?? own;
  const made = pictureOf(file);
  // The remade film takes over the video that the last one has made from a picture.
  if (!shown && made && isMovie(made.file))
    return {
      ...script,
      planned: addPicture(planned, made, false),
      filmed: { ...filmed, [id]: made.file },
    };
  if (!shown) return ordered ? withFilmOrder(script, scene, prompt, ordered) : script;
  // The user may have gone back to another picture in the script since.
  if (filmed[id] === shown.file) return script;
  const withOwn = own ? addPicture(planned, own, film.projectId !== undefined) : planned;
  return {
    ...script,
    planned: chosen ? showChosenPicture(withOwn, chosen) : withOwn,
    filmed: { ...filmed, [id]: shown.file },
  };
}

/** A line that the user has changed in the script since it was taken over stays, until he corrects it in the film again. */
function withCorrection(film: Film, script: Script, at: number): Script {
  const { id, text } = film.scenes[at]!;
  const { planned, corrected = {} } = script;
  const line = film.lines?.[at];
  if (id === undefined || line === undefined || line === (corrected[id] ?? text)) return script;
  const { plan } = planned;
  const scene = plan.scenes.findIndex((each) => each.id === id);
  const told = plan.scenes[scene];
  const isAnew = told?.first && !isCorrected(told.first.text, line);
  // The title follows what has changed since the script's first line. One that was written anew begins with what was filmed.
  const scenes = isAnew
    ? plan.scenes.with(scene, { ...told, text: corrected[id] ?? text, first: undefined })
    : plan.scenes;
  return {
    ...script,
    planned: setSceneLine({ ...planned, plan: { ...plan, scenes } }, scene, line),
    corrected: { ...corrected, [id]: line },
  };
}

/** The script of another version only names the pictures that it has taken over from the first film. */
function withThumbs({ pictures }: Film, script: Script): Script {
  const { planned } = script;
  const previews = planned.previews?.map((preview) => ({
    ...preview,
    thumb: preview.thumb ?? pictures.find(({ file }) => file === preview.file)?.thumb,
  }));
  return { ...script, planned: { ...planned, previews } };
}

/** Until its film's pictures are there, a script offers to draw what the user has. */
export const filmPictures = createStore({ areComing: false });

/** Brings the script on the page what its film has drawn, if it has one, and what was corrected there. */
export async function showAsFilmed(): Promise<void> {
  const { script } = page.get();
  if (!script) return;
  filmPictures.set({ areComing: true });
  const film = await filmOf(script.settings.flow);
  filmPictures.set({ areComing: false });
  const now = page.get().script;
  if (!film || now?.settings !== script.settings || runs.get().progress) return;
  page.set({
    script: film.scenes.reduce(
      (known, _, at) => withCorrection(film, withSceneOf(film, known, at), at),
      withThumbs(film, now!),
    ),
  });
}
