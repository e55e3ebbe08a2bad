/*
 * Edits the size and background of the composition that is shown. Number fields, colour input and
 * transparency button all send a partial record through `change`, which runs `comp.settings` for
 * that composition. The last opaque background is remembered per composition, so the button can
 * switch between transparent and that colour.
 */
import { useRef } from 'react'
import { LARGEST_SIDE } from '@/common/graphics'
import { cx, InlineNumberField, SmallIconButton } from '@/ui/shell/kit'
import type { GraphicEditor } from '../editing'
import { useVisitKey } from '../properties'

export function CompositionSizeControls({ graphic }: { graphic: GraphicEditor }) {
  const { comp, compId, run } = graphic
  const disabled = !comp
  // Steps within one focused field share a key; a step in the height after one in the width gets a
  // new key, and so its own place in the history.
  const visitKey = useVisitKey('comp.size')
  const change = (settings: object, coalesceKey?: string) => {
    // The transparency button passes no key, unlike the fields and the colour input.
    if (compId) run('comp.settings', { compId, ...settings }, { coalesceKey })
  }
  const side = (name: 'width' | 'height', title: string) => (
    <InlineNumberField
      value={comp?.[name] ?? 0}
      min={1}
      max={LARGEST_SIDE}
      title={title}
      ariaLabel={title}
      disabled={disabled}
      onChange={(value) => change({ [name]: value }, visitKey())}
    />
  )
  const isTransparent = comp?.background === 'transparent'
  /** What each composition had before it became transparent. */
  const colours = useRef<Record<string, string>>({}).current
  // Noted on each render while the background is opaque, so the colour is already there when it
  // turns transparent: after '#ff0000', the button brings '#ff0000' back.
  if (comp && compId && !isTransparent) colours[compId] = comp.background
  // Black stands in for a composition that has been transparent since these controls were mounted.
  const colour = colours[compId ?? ''] ?? '#000000'
  return (
    <>
      <fieldset title="Kompositionsgröße" className="flex items-center gap-0.5 text-muted text-xs">
        {side('width', 'Breite')}×{side('height', 'Höhe')}
      </fieldset>
      <label
        title="Hintergrundfarbe der Komposition"
        className={cx(
          'relative flex h-7 items-center gap-1.5 rounded-full px-2 text-muted text-xs',
          disabled ? 'opacity-40' : 'hover:bg-text/8 focus-within:outline-2 focus-within:outline-accent',
        )}
      >
        <span
          className="size-4 rounded border border-text/30"
          style={isTransparent ? CHECKERED : { background: colour }}
        />
        Hintergrund
        <input
          type="color"
          aria-label="Hintergrund"
          value={/^#[0-9a-f]{6}$/i.test(colour) ? colour : '#000000'}
          disabled={disabled}
          onChange={(event) => change({ background: event.target.value }, 'comp.background')}
          className="absolute inset-0 cursor-pointer opacity-0 disabled:cursor-default"
        />
      </label>
      <SmallIconButton
        icon="grid_4x4"
        iconSize={16}
        pressed={isTransparent}
        disabled={disabled}
        title={isTransparent ? 'Hintergrund wieder füllen' : 'Hintergrund transparent'}
        aria-label="Transparent"
        onClick={() => change({ background: isTransparent ? colour : 'transparent' })}
      />
    </>
  )
}

/**
 * Can stand below the component because it is read only during a render, when the module has
 * already run.
 */
const CHECKERED = {
  background: 'repeating-conic-gradient(var(--color-muted) 0 25%, var(--color-text) 0 50%) 0 0 / 8px 8px',
}
