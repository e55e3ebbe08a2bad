/*
 * Shows films or pictures from the free collections as a grid of tiles; the given source holds all
 * that differs between the two. The search hook supplies the hits, and a click on a tile imports
 * the hit and lays it at the playhead. One key for either Pexels or Pixabay is enough, since the
 * sources fall back to Pixabay where the Pexels key is absent.
 */
import { useState } from 'react'
import type { StockItem } from '@/making/stock'
import { formatDuration, hasApiKey } from '@/making/world/proxy'
import { useEditor } from '@/ui/editor/state'
import { PlainButton, Spinner, StarButton } from '@/ui/shell/kit'
import { Browser, KeyNotice, SiteLink } from '../library/Browser'
import { useKeysKnown } from '../library/useKeys'
import { SITES } from './sites'
import type { VisualSource } from './sources'
import { onTimeline, useStockImport } from './useImport'
import { useStockSearch } from './useStockSearch'

interface TileProps {
  item: StockItem
  /**
   * Shown by a spinner only; the tile stays clickable. A further click does no harm, because the
   * import ignores a hit that is already on its way into the same project.
   */
  isBusy: boolean
  isFavorite: boolean
  /**
   * The second click of a double click, with a detail of 2, doesn't call it.
   */
  onAdd: () => void
  onStar: () => void
}

/**
 * A film's preview is mounted only while the pointer is over the tile, so a full grid loads just
 * thumbnails. When the pointer leaves, the film is removed and the picture returns. A film without
 * a preview keeps its picture.
 */
function Tile({ item, isBusy, isFavorite, onAdd, onStar }: TileProps) {
  const [isOver, setOver] = useState(false)
  // Films show their length, pictures their size, such as 1920x1080.
  const badge = item.type === 'video' ? formatDuration(item.duration ?? 0) : `${item.width}x${item.height}`
  return (
    <li className="group/tile relative min-w-0">
      <PlainButton
        title={`${item.title} – zum Projekt hinzufügen`}
        aria-busy={isBusy}
        onClick={({ detail }) => detail < 2 && onAdd()}
        onPointerEnter={() => setOver(true)}
        onPointerLeave={() => setOver(false)}
        // A press on a picture that the film replaces would be no click.
        className="block aspect-square w-full *:pointer-events-none overflow-hidden rounded-lg bg-surface-2 transition-transform hover:scale-103 hover:ring-2 hover:ring-accent/60"
        style={{ background: item.avgColor }}
      >
        {isOver && item.type === 'video' && item.preview ? (
          <video
            src={item.preview}
            poster={item.thumbnail}
            autoPlay
            muted
            loop
            className="size-full object-cover"
          />
        ) : (
          <img
            src={item.thumbnail}
            alt={item.title}
            loading="lazy"
            draggable={false}
            className="size-full object-cover"
          />
        )}
        <span className="absolute right-1 bottom-1 rounded bg-scrim px-1 font-mono text-[10px] text-white">
          {badge}
        </span>
        {isBusy && (
          <span className="absolute inset-0 grid place-items-center rounded-lg bg-scrim">
            <Spinner size={20} inline />
          </span>
        )}
      </PlainButton>
      <StarButton isOn={isFavorite} onToggle={onStar} on="picture" />
    </li>
  )
}

/** Films or pictures of the free collections. */
export function VisualPanel({ source }: { source: VisualSource }) {
  // The time is read from the playhead at the click, not at the render, so a tile drawn earlier
  // still inserts at the current position.
  const { playhead } = useEditor()
  const keysKnown = useKeysKnown()
  const importing = useStockImport(source.tag)
  // Stays false while the keys are unknown, so the search hook is told so as well.
  const isUsable = keysKnown && (hasApiKey('pexels') || hasApiKey('pixabay'))
  // Has to stand above the early returns: React needs the same hooks in the same order at each
  // render.
  const { items, stars, frame } = useStockSearch(source, isUsable, source.popular, source.popular)

  // Without this wait, the notice below would flash up for users who do have a key.
  if (!keysKnown) return <Spinner />
  if (!isUsable)
    return (
      <KeyNotice
        icon={source.icon}
        heading="API-Schlüssel erforderlich"
        text={`Konfiguriere deinen Pexels oder Pixabay API-Schlüssel in den Einstellungen, um ${source.label} zu durchsuchen.`}
        link="Kostenlosen Pexels API-Schlüssel holen →"
        href={SITES.pexelsKey}
      />
    )
  return (
    <Browser
      {...frame}
      placeholder={`${source.credit} suchen...`}
      empty={items.length === 0 && { icon: source.icon, message: `Keine ${source.credit} gefunden` }}
      footer={
        <>
          {source.credit} von <SiteLink href={SITES.pexels}>Pexels</SiteLink> /{' '}
          <SiteLink href={SITES.pixabay}>Pixabay</SiteLink>. Attribution empfohlen.
        </>
      }
    >
      <ul
        aria-label={source.label}
        className="grid grid-cols-4 gap-2 @max-md:grid-cols-3 @max-xs:grid-cols-2"
      >
        {items.map((item) => (
          <Tile
            key={item.id}
            item={item}
            isBusy={importing.isBusy(item.id)}
            {...stars.of(item)}
            onAdd={() =>
              void importing.run({
                item,
                more: source.duration ? { duration: source.duration } : {},
                place: onTimeline(playhead.getEditTime()),
              })
            }
          />
        ))}
      </ul>
    </Browser>
  )
}
