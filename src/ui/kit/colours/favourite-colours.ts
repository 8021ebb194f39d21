// The user's favourite colours, which every colour picker offers.
import type { Answer } from '#bridge/contract.ts';
import { createStore } from '../state/store.ts';

export const favouriteColours = createStore<{ colours: readonly string[] }>({ colours: [] });

const keep = () => globalThis.qxDesktop?.shorts.keep;

async function take(asked: Promise<Answer<'qx:shorts:keep:get'>> | undefined): Promise<void> {
  const view = await asked?.catch(() => null);
  if (view?.ok) favouriteColours.set({ colours: view.favoriteColors });
}

export const readFavouriteColours = () => take(keep()?.get());

export const toggleFavouriteColour = (color: string) =>
  take(
    favouriteColours.get().colours.includes(color)
      ? keep()?.removeFavoriteColor({ color })
      : keep()?.addFavoriteColor({ color }),
  );
