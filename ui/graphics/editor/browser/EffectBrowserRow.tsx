/*
 * Shows one effect as a row that can be double-clicked, dragged or worked by keys, with its
 * presets folded out beneath. The row keeps no state: whether it is a favorite or expanded comes
 * in as props, and each action goes back out with the effect's id. This lets memo skip rows whose
 * props are the same, provided the callbacks keep their identity.
 */
import { type KeyboardEvent, memo } from 'react'
import type { GraphicEffectSpec } from '@/common/graphics'
import { consume, FoldButton, Icon, StarButton } from '@/ui/shell/kit'
import { dragEffect } from '../view'

interface EffectBrowserRowProps {
  spec: GraphicEffectSpec
  /** Shown where effects of several kinds stand together. */
  category?: string
  favorite: boolean
  expanded: boolean
  onApply: (effectId: string, presetId?: string) => void
  onToggleFavorite: (effectId: string) => void
  onToggleExpand: (effectId: string) => void
}

/**
 * The height of 32px matches the size the list item reserves while its content is skipped, so
 * change both together. The outline lies inside because content-visibility clips what is painted
 * beyond the item.
 */
const ROW =
  'flex h-8 cursor-default items-center gap-1.5 rounded-md pr-1 text-xs hover:bg-text/5 -outline-offset-2'

export const EffectBrowserRow = memo(function EffectBrowserRow(props: EffectBrowserRowProps) {
  const { spec, category, favorite, expanded, onApply, onToggleFavorite, onToggleExpand } = props
  const { id, label, description, presets } = spec
  const press = (event: KeyboardEvent) => {
    // Keys pressed on the fold or star button bubble up to here; Enter there must not apply the
    // effect as well.
    if (event.target !== event.currentTarget) return
    // The arrows work only in the direction that changes something: right on a folded row, left on
    // an open one.
    const opens = event.key === 'ArrowRight' && !expanded
    const closes = event.key === 'ArrowLeft' && expanded
    if (event.key === 'Enter') onApply(id)
    else if (presets.length > 0 && (opens || closes)) onToggleExpand(id)
    else return
    // Reached only by keys that did something; the others returned above and go on to the list or
    // the page.
    consume(event)
  }
  return (
    <li className="@container [contain-intrinsic-size:auto_32px] [content-visibility:auto]">
      {/* biome-ignore lint/a11y/useSemanticElements: a button can't hold the buttons of the row */}
      <div
        role="button"
        tabIndex={0}
        aria-label={label}
        title={`${category ? `${category}: ` : ''}${description || label}\nDoppelklick: auf Auswahl anwenden · Ziehen: auf eine Ebene ablegen`}
        draggable
        onDragStart={(event) => dragEffect(event.dataTransfer, { effectId: id }, label)}
        onDoubleClick={(event) => {
          // Two quick clicks on the star or the fold button are a double-click too. The row itself
          // is a div, so closest finds only real buttons.
          if (!(event.target as Element).closest('button')) onApply(id)
        }}
        onKeyDown={press}
        className={`group/tile ${ROW}`}
      >
        {presets.length > 0 ? (
          <FoldButton
            isOpen={expanded}
            title={expanded ? 'Vorgaben ausblenden' : `${presets.length} Vorgaben anzeigen`}
            aria-label={expanded ? 'Vorgaben ausblenden' : 'Vorgaben anzeigen'}
            onClick={() => onToggleExpand(id)}
          />
        ) : (
          <span className="size-6 shrink-0" />
        )}
        <Icon name="auto_awesome" size={14} className="shrink-0 text-muted" />
        <span className="min-w-0 flex-auto truncate">{label}</span>
        {/* Whole or not at all: the name keeps its room. */}
        {category && <span className="shrink-0 text-[11px] text-muted @max-[18rem]:hidden">{category}</span>}
        <StarButton isOn={favorite} on="row" onToggle={() => onToggleFavorite(id)} />
      </div>
      {expanded && (
        <ul aria-label={`Vorgaben: ${label}`}>
          {presets.map((preset) => (
            <li key={preset.id}>
              {/* biome-ignore lint/a11y/useSemanticElements: buttons can't be dragged in every browser */}
              <div
                role="button"
                tabIndex={0}
                title="Doppelklick: Vorgabe auf Auswahl anwenden"
                draggable
                onDragStart={(event) =>
                  dragEffect(event.dataTransfer, { effectId: id, presetId: preset.id }, preset.name)
                }
                onDoubleClick={() => onApply(id, preset.id)}
                onKeyDown={(event) => {
                  // No check of the target is needed here, as a preset row holds no buttons. It is
                  // a sibling of the effect's row, so its keys don't reach press.
                  if (event.key !== 'Enter') return
                  event.preventDefault()
                  onApply(id, preset.id)
                }}
                className={`${ROW} pl-14 text-muted hover:text-text`}
              >
                <span className="truncate">{preset.name}</span>
              </div>
            </li>
          ))}
        </ul>
      )}
    </li>
  )
})
