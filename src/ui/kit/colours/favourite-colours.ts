// The user's favourite colours, which every colour picker offers.
import type { Answer } from '#bridge/contract.ts';
import { pressed } from '../popups/failed-press.ts';
import { createStore } from '../state/store.ts';

export const favouriteColours = createStore<{ colours: readonly string[] }>({ colours: [] });

const keep = () => globalThis.qxDesktop?.shorts.keep;

function take(view: Answer<'qx:shorts:keep:get'> | null | undefined): void {
  if (view?.ok) favouriteColours.set({ colours: view.favoriteColors });
}

export const readFavouriteColours = async () =>
  take(
    await keep()
      ?.get()
      .catch(() => null),
  );

export async function toggleFavouriteColour(color: string): Promise<void> {
  const isKept = favouriteColours.get().colours.includes(color);
  const { addFavoriteColor, removeFavoriteColor } = keep()!;
  take(await pressed(isKept ? removeFavoriteColor({ color }) : addFavoriteColor({ color }), 'keep'));
}
