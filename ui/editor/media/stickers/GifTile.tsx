/*
 * Shows one GIF as a tile with picture, title and star. A click hands it to `add` of the `giphy`
 * object, from which the tile also reads favorites and running imports. A spinner covers the
 * picture until it has loaded, and again while the GIF is being imported.
 */
import { useState } from 'react'
import type { Gif } from '@/making/stock'
import { PlainButton, Spinner, StarButton } from '@/ui/shell/kit'
import type { useGiphy } from './useGiphy'

export const STICKER_GRID = 'grid grid-cols-4 gap-2 @max-md:grid-cols-3 @max-2xs:grid-cols-2'

export function GifTile({ gif, giphy }: { gif: Gif; giphy: ReturnType<typeof useGiphy> }) {
  // `importing` is asked for `giphy_` plus the id, so the import has to be started under that same
  // name for the spinner to appear.
  const { favorites, importing, add } = giphy
  const [isLoaded, setLoaded] = useState(false)
  // The small picture is preferred and the wide one steps in when it is absent; either may be
  // missing.
  const { fixed_width_small: small, fixed_width: wide } = gif.images
  return (
    <li className="group/tile relative min-w-0">
      <PlainButton
        title={gif.title || 'GIF'}
        onClick={({ detail }) => detail < 2 && add(gif)}
        className="block w-full text-left"
      >
        <span className="relative block aspect-square overflow-hidden rounded-lg bg-surface-2 group-hover/tile:ring-2 group-hover/tile:ring-accent/60">
          <img
            src={small?.url ?? wide?.url}
            alt={gif.title || 'GIF'}
            loading="lazy"
            draggable={false}
            onLoad={() => setLoaded(true)}
            className="size-full object-contain"
          />
          {(!isLoaded || importing.isBusy(`giphy_${gif.id}`)) && (
            <span className="absolute inset-0 grid place-items-center bg-scrim/40">
              <Spinner size={16} inline />
            </span>
          )}
        </span>
        <span className="block truncate pt-0.5 text-[11px] text-muted">{gif.title || 'GIF'}</span>
      </PlainButton>
      <StarButton isOn={favorites.has(gif)} onToggle={() => favorites.toggle(gif)} on="picture" />
    </li>
  )
}
