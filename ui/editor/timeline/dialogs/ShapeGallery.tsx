/*
 * Shows a searchable grid of ready-made shapes and puts the clicked one into the film at the
 * playhead. Search text and category together narrow the list, and the motion switch decides both
 * what is inserted and which tiles carry a dot. A click runs the edit, moves the playhead to where
 * the shape can be seen and closes the gallery.
 */
import { useId, useMemo, useState } from 'react'
import { useEditor } from '@/ui/editor/state'
import {
  buildShapeSvg,
  type ShapeCategory,
  type ShapePreset,
  searchShapePresets,
  shapePresetProps,
} from '@/ui/render/shapes'
import { ChipTabs, EmptyState, Modal, PlainButton, SearchField, Toggle } from '@/ui/shell/kit'
import { presetActions } from '../drops/shapeClip'

const CATEGORIES: readonly { key: ShapeCategory | ''; label: string }[] = [
  { key: '', label: 'Alle' },
  { key: 'basic', label: 'Grundformen' },
  { key: 'callout', label: 'Hinweise' },
  { key: 'decoration', label: 'Schmuck' },
  { key: 'divider', label: 'Trenner' },
  { key: 'frame', label: 'Rahmen' },
  { key: 'particle', label: 'Partikel' },
]

/** With room for the stroke. Thin lines would vanish in a frame as wide as the film. */
const frameFor = (length: number) => Math.max(length, 60) * 1.2
const FRAME = { width: 1920, height: 1080 }

/**
 * Draws the preset at time 0, and `at` returns the plain value it is given, so the picture does
 * not depend on keyframes.
 */
function Thumbnail({ preset }: { preset: ShapePreset }) {
  // The same preset can be on the page elsewhere; an id of its own keeps ids inside the SVG from
  // clashing.
  const id = useId()
  const { content, width, height } = useMemo(
    () => buildShapeSvg(id, shapePresetProps(preset), { time: 0, frame: FRAME, at: (_, value) => value }),
    [id, preset],
  )
  // Of a row of dots the first ones show what they are.
  const [w, h] = [frameFor(preset.category === 'particle' ? 0 : width), frameFor(height)]
  // The view box is centred on the origin. A shape 200 wide and 20 high gets 240 by 72, from -120
  // and -36: the height is raised to 60 before the margin is added.
  return (
    <svg viewBox={`${-w / 2} ${-h / 2} ${w} ${h}`} aria-hidden="true" className="h-16 w-full">
      {content}
    </svg>
  )
}

/** Ready-made shapes to put at the playhead. */
export function ShapeGallery({ onClose }: { onClose(): void }) {
  const { apply, getState, playhead } = useEditor()
  const [category, setCategory] = useState<string>('')
  const [search, setSearch] = useState('')
  const [isMoving, setMoving] = useState(true)
  // The empty key of "Alle" is falsy and lets every category through.
  const shown = searchShapePresets(search).filter((preset) => !category || preset.category === category)
  const insert = (preset: ShapePreset) => {
    // Read once before the edit, so that the clip and the later seek start from the same time.
    const start = playhead.getEditTime()
    apply(presetActions(getState(), preset, start, isMoving), { label: `${preset.name} einfügen` })
    // Many begin at nothing: the picture shows the shape as it stands in the end.
    const keyframes = isMoving ? Object.values(preset.suggestedKeyframes ?? {}).flat() : []
    // Goes to the latest suggested keyframe, but at most 1.5 s in: times 0, 0.8 and 3 give `start
    // + 1.5`, times 0 and 0.8 give `start + 0.8`. The leading 0 matters when there are no
    // keyframes, as `Math.max()` of nothing is -Infinity.
    playhead.seek(start + Math.max(0, ...keyframes.map(({ time }) => Math.min(1.5, time))))
    onClose()
  }
  return (
    <Modal title="Fertige Formen" icon="category" width={720} onClose={onClose}>
      <div className="flex items-center gap-3">
        <SearchField value={search} onChange={setSearch} placeholder="Formen suchen…" wrapper={false} />
        <Toggle
          label={<span className="whitespace-nowrap text-muted text-xs">Mit Bewegung einfügen</span>}
          ariaLabel="Mit Bewegung einfügen"
          className="w-auto! shrink-0"
          checked={isMoving}
          onChange={setMoving}
        />
      </div>
      <ChipTabs
        tabs={CATEGORIES.map(({ key, label }) => ({ key, label }))}
        activeKey={category}
        onChange={setCategory}
        ariaLabel="Art der Formen"
      />
      <div
        key={category}
        className="grid h-[min(42rem,calc(100vh-15rem))] grid-cols-5 content-start gap-2 overflow-y-auto"
      >
        {shown.map((preset) => (
          <PlainButton
            key={preset.id}
            title={preset.name}
            onClick={() => insert(preset)}
            className="flex h-26 flex-col items-center gap-1 rounded-lg border border-transparent bg-text/5 p-2 hover:border-accent/60 hover:bg-text/8"
          >
            <Thumbnail preset={preset} />
            <span className="flex w-full items-center justify-center gap-1 text-[11px]">
              <span className="truncate">{preset.name}</span>
              {isMoving && (preset.suggestedKeyframes || preset.suggestedExpressions) && (
                <span className="size-1.5 shrink-0 rounded-full bg-accent" title="Bewegt sich" />
              )}
            </span>
          </PlainButton>
        ))}
        {shown.length === 0 && (
          <EmptyState icon="search" message="Keine Form gefunden" className="col-span-5" />
        )}
      </div>
    </Modal>
  )
}
