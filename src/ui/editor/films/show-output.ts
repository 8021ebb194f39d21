import { pressed } from '#ui/kit/popups/failed-press.ts';

/** Shows an exported file in its folder, or a message if it was moved or deleted. */
export const showOutput = (path: string) => pressed(qxDesktop!.shorts.showOutput(path), 'file');
