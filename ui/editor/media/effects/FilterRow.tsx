/*
 * Draws one filter as a list row that can be clicked to apply it, dragged, starred, or opened to
 * show its presets. The row keeps no state: whether it is open or starred comes in as props, and
 * its buttons only report back. The main button and the presets share one callback and differ only
 * in the parameters they pass.
 */
import { memo } from 'react'
import { counted } from '@/common/basics'
import { builtInEffectPresets, type EffectDefinition } from '@/common/effects'
import { EFFECT_CATEGORY_LABELS, EFFECT_DRAG_KEY } from '@/ui/editor/effects'
import { IconButton, PlainButton, StarButton } from '@/ui/shell/kit'

/**
 * Favourite and open state belong to the parent, which gets the effect id back from the two
 * toggles.
 */
interface FilterEffectRowProps {
  effect: EffectDefinition
  favorite: boolean
  expanded: boolean
  /**
   * Called without params for the effect itself, and with the preset's params for a preset.
   */
  onApply: (effect: EffectDefinition, params?: Record<string, unknown>) => void
  onToggleFavorite: (id: string) => void
  onToggleExpand: (id: string) => void
}

/**
 * Memoised, so a row is drawn again only when one of its props changes identity; callers should
 * pass stable callbacks.
 */
export const FilterEffectRow = memo(function FilterEffectRow(props: FilterEffectRowProps) {
  const { effect, favorite, expanded, onApply, onToggleFavorite, onToggleExpand } = props
  const { id, displayName, description, category, gpuAccelerated, thumbnail } = effect
  // An effect without presets gets no button to open it.
  const presets = builtInEffectPresets(id)
  // The content-visibility class lets the browser skip rows out of view, with 36px as the assumed
  // height until a row has been drawn. Both kinds of apply button check `detail`, the click count:
  // the second click of a double click has 2 and is ignored, so the effect is applied once, while
  // the keyboard sends 0 and passes.
  return (
    <li className="[contain-intrinsic-size:auto_36px] [content-visibility:auto]">
      <div className="group/tile flex h-9 items-center rounded-md pr-1 hover:bg-text/5">
        <PlainButton
          draggable
          title={`${description}\nKlicken: auf ausgewählten Clip anwenden`}
          onClick={({ detail }) => detail < 2 && onApply(effect)}
          onDragStart={(event) => {
            // Only the id travels with the drag, so a drop target has to look the effect up by it.
            event.dataTransfer.setData(EFFECT_DRAG_KEY, id)
            event.dataTransfer.effectAllowed = 'copy'
          }}
          className="flex h-9 min-w-0 flex-1 items-center gap-2 rounded-md px-1.5 text-left -outline-offset-2"
        >
          <span className="size-6 shrink-0 rounded" style={{ background: thumbnail }} />
          <span className="min-w-0 leading-4">
            <span className="block truncate text-xs">{displayName}</span>
            <span className="block truncate text-[11px] text-muted">
              {EFFECT_CATEGORY_LABELS[category] ?? category}
              {gpuAccelerated && ' · GPU'}
            </span>
          </span>
        </PlainButton>
        {presets.length > 0 && (
          <IconButton
            icon={expanded ? 'expand_less' : 'expand_more'}
            size="xs"
            title={counted(presets.length, 'Preset', 'Presets')}
            aria-expanded={expanded}
            onClick={() => onToggleExpand(id)}
          />
        )}
        <StarButton isOn={favorite} on="row" onToggle={() => onToggleFavorite(id)} />
      </div>
      {expanded && (
        <div className="flex flex-wrap gap-1 py-1 pl-9.5">
          {presets.map((preset) => (
            <PlainButton
              key={preset.id}
              title="Preset auf ausgewählten Clip anwenden"
              onClick={({ detail }) => detail < 2 && onApply(effect, preset.params)}
              className="h-7 rounded-full bg-text/6 px-2.5 text-[11px] text-muted hover:bg-text/10 hover:text-text"
            >
              {preset.name}
            </PlainButton>
          ))}
        </div>
      )}
    </li>
  )
})
