// Creates previews of a scene's voice and picture. Both are paid for, so the final run reuses them.
import { addPicture } from '#editing/scratch/plan/plan-edits.ts';
import type { SceneOrder, ScratchPlanned } from '#editing/scratch/plan/planned.ts';
import { promptWithNote } from '#editing/scratch/run/prompts.ts';
import { oneLine } from '#editing/scratch/text.ts';
import type { AssetAnswer, MaterialFailure } from '#scratch/channels/requests.ts';
import type { FailedAnswer } from '#shared/answer.ts';
import { isChurch } from '#shared/edition.ts';
import { same } from '#shared/project/checks/fields.ts';
import { newId } from '#shared/project/project-types.ts';
import { isMovie } from '#shared/scratch/ids.ts';
import type { DrawnAhead, ScratchRunRequest } from '#shared/scratch/run.ts';
import { auth } from '#ui/account/auth-store.ts';
import { failureText } from '#ui/account/signed-call.ts';
import { narrationAudioUrl } from '#ui/features/narration/narration-audio.ts';
import { toggleListening } from '#ui/features/sound/listening.ts';
import { repeatLater } from '#ui/kit/state/repeat-later.ts';
import { placeNow } from '#ui/places/place.ts';
import { FAILURES, PLAN } from '../ko-scratch.ts';
import { pageKept } from './kept-page.ts';
import {
  editPlan,
  emptied,
  type PageState,
  page,
  preparedRun,
  type Script,
  sayFailure,
  scratchBridge,
  scriptsNow,
} from './page-state.ts';
import { callAsOwner } from './page-users.ts';
import { runs, UNAVAILABLE } from './run-state.ts';

/** Audio in Base64 by file, discarded together with its script. */
const soundsFor = new WeakMap<Script['settings'], Map<string, string>>();

function soundsOf({ settings }: Script): Map<string, string> {
  if (!soundsFor.has(settings)) soundsFor.set(settings, new Map());
  return soundsFor.get(settings)!;
}

const FULL_DISK = { ok: false, reason: 'space', unsent: true } as const;

/** After these errors, the server may have accepted the job or already have the result. */
const UNSETTLED = ['unavailable', 'auth', 'terms', 'age', 'off', 'canceled', 'busy', 'space'];

const isSettled = ({ reason = 'unavailable', refunded, jobId, paidFetchFailed }: Partial<MaterialFailure>) =>
  !paidFetchFailed && (refunded || (reason === 'upstream' ? Boolean(jobId) : !UNSETTLED.includes(reason)));

/** What the user is told about a failure. */
const whyOf = ({ limit, reason }: Partial<MaterialFailure>) => limit ?? reason;

const withoutAsked = ({ asked = {}, ...script }: Script, key: string): Script => {
  const { [key]: _, ...others } = asked;
  return { ...script, asked: others };
};

/** Notes the id under which something was requested, or forgets it. */
function noteAsked({ settings }: Script, key: string, requestId?: string): void {
  const { script } = page.get();
  if (script?.settings !== settings) return;
  const without = withoutAsked(script, key);
  page.set({ script: requestId ? { ...without, asked: { ...without.asked, [key]: requestId } } : without });
}

/** Another user can't continue a request. */
const keyOf = (request: unknown) => JSON.stringify([auth.get().state?.email, request]);

/**
 * The server creates only one job per id. So the id is on the disk before anything is sent, and is sent again until the
 * outcome is known, even after a restart. `receivedId` asks for a result that lies on this computer.
 */
async function callOnce<Done extends { ok: true }>(
  script: Script,
  request: unknown,
  call: (requestId: string) => Promise<Done | MaterialFailure>,
  receivedId?: string,
) {
  let requestId = '';
  const answer = await callAsOwner(async () => {
    const key = keyOf(request);
    const before = page.get().script?.asked?.[key];
    requestId = receivedId ?? before ?? newId();
    noteAsked(script, key, requestId);
    const told = (await pageKept()) ? await call(requestId).catch(() => UNAVAILABLE) : FULL_DISK;
    // This comes before any question for the user, who may refuse or close the application.
    const isUnsent = !told.ok && 'unsent' in told && told.unsent === true && before === undefined;
    if (told.ok || isUnsent || isSettled(told)) noteAsked(script, key);
    return told;
  });
  return { answer, requestId };
}

const mayOrder = () => !isChurch() && page.get().asking !== 'plan' && !runs.get().progress;
const editableScript = () => (mayOrder() ? page.get().script : null);

const isShown = ({ settings }: Script) => page.get().script?.settings === settings;

function play(script: Script, file: string): boolean {
  const sound = soundsOf(script).get(file);
  if (sound) void toggleListening(file, async () => narrationAudioUrl(sound));
  return sound !== undefined;
}

type Hearing = ReturnType<typeof hearingOf>;

/** The request for hearing a line before the run. */
const hearingOf = ({ flow, plan, voiceId, language }: ScratchRunRequest, scene: number) => ({
  flow,
  text: plan.scenes[scene]?.text ?? '',
  voiceId,
  language,
  preview: true,
});

export async function listenScene(scene: number): Promise<void> {
  const script = editableScript();
  if (!script || page.get().listening !== null) return;
  const run = preparedRun(script, page.get());
  const [request, heard] = [hearingOf(run, scene), run.scenes[scene]?.voicePreview];
  const { text, voiceId } = request;
  if (!text || (heard && play(script, heard.file))) return;

  page.set({ listening: scene, message: null });
  const { answer, requestId } = await callOnce(
    script,
    request,
    (id) => scratchBridge().voice({ ...request, scene, requestId: id }),
    script.planned.voices?.find(({ file }) => file === heard?.file)?.requestId,
  );
  if (!isShown(script)) return;
  page.set({ listening: null });
  if (!answer.ok) {
    fetchLost();
    return sayFailure(scene, failureText(FAILURES.listen, whyOf(answer)));
  }

  const { file, audioBase64 } = answer;
  editPlan((planned) => ({
    ...planned,
    voices: [
      ...(planned.voices ?? []).filter((voice) => voice.file !== file),
      { scene, file, requestId, text, voiceId: voiceId ?? '' },
    ],
  }));
  if (audioBase64) soundsOf(script).set(file, audioBase64);
  if (placeNow().screen === 'scratch' && page.get().voiceId === voiceId) play(script, file);
}

/** After this time, the server has forgotten a request. It would carry it out once more. */
const SERVER_KEEPS_MS = 24 * 60 * 60_000;

/** The spoken line is only used for a check, so editing it requires no new picture. */
const pictureOf = ({ prompt, ref }: SceneOrder) => [prompt, ref];

type Ordered = NonNullable<ScratchPlanned['ordered']>[number];

/** The pictures whose answers were lost. The server draws or keeps them, and they are paid for. */
const openPictures = (
  { planned, asked }: Script,
  { ordered = [] }: Pick<ScratchPlanned, 'ordered'> = planned,
) =>
  ordered.flatMap((order) => {
    const requestId = asked?.[keyOf(pictureOf(order.request))];
    return requestId && Date.now() - order.at < SERVER_KEEPS_MS ? { ...order, requestId } : [];
  });

export const isPictureComing = (script: Script, scene: number) =>
  openPictures(script).some((order) => order.scene === scene);

/** Whether a scene still says what it said when a picture was ordered for it, and none was ordered since. */
const isAsOrdered = ({ plan, ordered = [] }: ScratchPlanned, { scene, request }: Ordered) =>
  ordered.findLast((each) => each.scene === scene)?.request === request &&
  oneLine(plan.scenes[scene]!.text) === request.text;

/** Adds what was ordered ahead. The run gets pictures and voices whose answers were lost instead of buying new ones. */
export function withOrdersAhead(script: Script, run: ScratchRunRequest): ScratchRunRequest {
  const { picks } = run;
  const { previews = [], left = {} } = script.planned;
  const open = openPictures(script);
  const scenes = run.scenes.map((scene, at) => {
    const drawsOwn = picks[at] === 'image' && scene.imageFrom === at && !scene.preview;
    const own = open.find((order) => order.scene === at && isAsOrdered(script.planned, order));
    const image = drawsOwn ? own?.requestId : undefined;
    const voice = scene.voicePreview ? undefined : script.asked?.[keyOf(hearingOf(run, at))];
    return image || voice ? { ...scene, ordered: { image, voice } } : scene;
  });
  // The film shows the picture that the user sees. One that should have replaced it waits in the editor.
  const late = [
    ...open.filter(({ scene, requestId }) => scenes[scene]?.ordered?.image !== requestId),
    ...openPictures(script, left),
  ];
  const drawn: DrawnAhead[] = [
    // The film's record tells of the videos.
    ...[...previews, ...(left.previews ?? [])].flatMap(({ scene, requestId, file }) =>
      isMovie(file) ? [] : { scene, requestId, file },
    ),
    ...late.map(({ scene, requestId, at }) => ({ scene, requestId, at })),
  ];
  const isHeard = scenes.some(({ ordered }) => ordered?.voice);
  return { ...run, scenes, drawn, voiceOne: isHeard ? undefined : run.voiceOne };
}

type PictureAnswer = AssetAnswer | typeof UNAVAILABLE | FailedAnswer;
type Picture = Extract<AssetAnswer, { ok: true }> & { file: string };

const isPicture = (answer: PictureAnswer): answer is Picture =>
  answer.ok && answer.kind === 'image' && Boolean(answer.file);

/** Adds a picture to the scene for which it was ordered, wherever that stands now. */
function withPicture(
  planned: ScratchPlanned,
  request: SceneOrder,
  requestId: string,
  { file, thumb }: Picture,
  isShown = true,
): ScratchPlanned {
  const scene = planned.ordered?.find((each) => each.request === request)?.scene;
  if (scene === undefined) return planned;
  return addPicture(planned, { scene, file, requestId, prompt: request.prompt, thumb }, isShown);
}

function changeScripts(change: (script: Script) => Script): void {
  const changed = (state: PageState) => ({
    ...state,
    script: state.script && change(state.script),
    earlierScripts: state.earlierScripts.map(change),
  });
  page.set(changed(page.get()));
  emptied.set({ pages: emptied.get().pages.map(changed) });
}

/** Says where a picture is that has come by itself. `planned` is the script before it. */
function tellOfPicture(planned: ScratchPlanned, order: Ordered): void {
  const hasOther = planned.previews?.some(({ scene }) => scene === order.scene);
  const text = hasOther ? PLAN.latePicture : PLAN.earlierPicture;
  if (!isAsOrdered(planned, order)) page.set({ message: { at: order.scene, text } });
  else if (page.get().message?.at === order.scene) page.set({ message: null });
}

async function fetchPicture(requestId: string): Promise<boolean> {
  const orderIn = (script: Script | null) =>
    script && openPictures(script).find((each) => each.requestId === requestId);
  const open = () => scriptsNow().map(orderIn).find(Boolean);
  const order = open();
  if (!order) return true;
  const { script, drawing } = page.get();
  const shown = orderIn(script);
  if (!mayOrder() || (shown && drawing.includes(shown.scene))) return false;
  const answer = await scratchBridge()
    .asset({ ...order.request, requestId })
    .catch(() => UNAVAILABLE);
  // The user may have pressed again, or have begun the film.
  if (!open()) return true;
  if (!answer.ok && !isSettled(answer)) return false;
  const { planned } = page.get().script ?? {};
  const ofPage = orderIn(page.get().script);
  changeScripts((each) => {
    const own = orderIn(each);
    if (!own) return each;
    const settled = withoutAsked(each, keyOf(pictureOf(own.request)));
    if (!isPicture(answer)) return settled;
    const isShown = isAsOrdered(each.planned, own);
    return { ...settled, planned: withPicture(each.planned, own.request, requestId, answer, isShown) };
  });
  if (!ofPage) return true;
  if (isPicture(answer)) tellOfPicture(planned!, ofPage);
  else sayFailure(ofPage.scene, failureText(FAILURES.preview, answer.ok ? undefined : whyOf(answer)));
  return true;
}

/** The voices whose answers were lost. Their age isn't known, only that the script is older. */
const openVoices = ({ asked = {}, at }: Script) =>
  Object.entries(asked).flatMap(([key, requestId]) => {
    const [, request] = JSON.parse(key) as [unknown, Hearing | ReturnType<typeof pictureOf>];
    const isOpen = !Array.isArray(request) && keyOf(request) === key && Date.now() - at < SERVER_KEEPS_MS;
    return isOpen ? { request, requestId } : [];
  });

/** The next press and the film find the voice on this computer, by its id. So the script keeps that. */
async function fetchVoice(requestId: string): Promise<boolean> {
  const order = scriptsNow()
    .flatMap(openVoices)
    .find((each) => each.requestId === requestId);
  if (!order) return true;
  if (!mayOrder() || page.get().listening !== null) return false;
  const { request } = order;
  const answer = await scratchBridge()
    // Its file isn't named after a scene.
    .voice({ ...request, scene: 0, requestId })
    .catch(() => UNAVAILABLE);
  const { script, message } = page.get();
  const at = message?.at;
  const isOfScene =
    script && typeof at === 'number' && hearingOf(preparedRun(script, page.get()), at).text === request.text;
  if (answer.ok && isOfScene) page.set({ message: null });
  if (answer.ok || !isSettled(answer)) return answer.ok;
  changeScripts((each) =>
    each.asked?.[keyOf(request)] === requestId ? withoutAsked(each, keyOf(request)) : each,
  );
  return true;
}

/** Fetches the pictures and voices whose answers were lost, for as long as the server keeps them. */
export function fetchLost(): void {
  const scripts = scriptsNow();
  for (const { requestId } of scripts.flatMap((script) => openPictures(script)))
    void repeatLater(requestId, () => fetchPicture(requestId));
  for (const { requestId } of scripts.flatMap(openVoices))
    void repeatLater(requestId, () => fetchVoice(requestId));
}

/** What is asked for when a scene's picture is drawn before the run. Null for a scene that isn't there any more. */
function wantedPicture(script: Script, scene: number, note = ''): SceneOrder | null {
  const { flow, plan, scenes, look, planId, productRefs, check } = preparedRun(script, page.get());
  const [entry, told] = [scenes[scene], plan.scenes[scene]];
  if (!entry || !told) return null;
  const first = scenes.findIndex(({ imageFrom }, at) => imageFrom === at);
  return {
    flow,
    pick: 'image',
    prompt: promptWithNote(entry.prompt, note, plan.look !== undefined),
    bundle: true,
    planId,
    look: plan.look,
    productRefs: told.showsProduct && !entry.people ? productRefs : undefined,
    ref: look !== 'photo' && scene !== first ? scenes[first]?.preview : undefined,
    check,
    text: check ? told.text : undefined,
  };
}

/**
 * Notes what a stopped film has ordered and not received, unless its line was corrected since. The same press gets it.
 */
export function withFilmOrder(script: Script, scene: number, prompt: string, requestId: string): Script {
  const request = wantedPicture(script, scene);
  if (request?.prompt !== prompt) return script;
  return { ...script, asked: { ...script.asked, [keyOf(pictureOf(request))]: requestId } };
}

/** Returns whether the picture was created. */
export async function previewScene(scene: number, note = ''): Promise<boolean> {
  const script = editableScript();
  if (!script || page.get().drawing.includes(scene)) return false;
  const request = wantedPicture(script, scene, note);
  if (!request) return false;
  const isSame = (each: Ordered) => each.scene === scene && same(each.request, request);
  const { at } = openPictures(script).find(isSame) ?? { at: Date.now() };
  page.set({ drawing: [...page.get().drawing, scene], message: null });
  editPlan(({ ordered = [], ...planned }) => ({
    ...planned,
    ordered: [...ordered.filter((each) => !isSame(each)), { scene, request, at }],
  }));
  const { answer, requestId } = await callOnce(script, pictureOf(request), (id) =>
    scratchBridge().asset({ ...request, requestId: id }),
  );
  if (!isShown(script)) {
    fetchLost();
    return false;
  }
  page.set({ drawing: page.get().drawing.filter((each) => each !== scene) });
  if (isPicture(answer)) editPlan((planned) => withPicture(planned, request, requestId, answer));
  else {
    const isLost = !('unsent' in answer && answer.unsent) && isPictureComing(page.get().script!, scene);
    if (!isLost) sayFailure(scene, failureText(FAILURES.preview, answer.ok ? undefined : whyOf(answer)));
    fetchLost();
  }
  return isPicture(answer);
}
