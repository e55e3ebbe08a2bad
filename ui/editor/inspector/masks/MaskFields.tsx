/*
 * Edits the settings of one drawn mask. Changes go out through a single `update`, which sends only
 * the given fields and is also lent to MaskPathRows. If a point of the outline is selected, it
 * gets a feather slider of its own, whose value takes precedence over that of the mask.
 */
import type { BezierMask } from '@/common/project'
import { CheckRow, ResettableSlider, rowsOf } from '@/ui/editor/kit'
import { inAllOutlines, maskEditing } from '@/ui/editor/preview'
import { useDispatch, useStoreSelector } from '@/ui/editor/state'
import { autoSmoothMaskVertices, maskPointsAt } from '@/ui/render/geometry'
import { choicesOf, SmallButton } from '@/ui/shell/kit'
import { useClip, useClipTime } from '../panel/ClipContext'
import { MaskPathRows } from './MaskPathRows'

const MASK_MODES = choicesOf({
  add: 'Hinzufügen',
  subtract: 'Abziehen',
  intersect: 'Schnittmenge',
  difference: 'Differenz',
})

/**
 * Shared, so that the sliders for distances all move in half pixels.
 */
const PIXELS = { step: 0.5, unit: 'px' }

/** Everything that can be set of the mask that is open. */
export function MaskFields({ mask }: { mask: BezierMask }) {
  const { clip } = useClip()
  const dispatch = useDispatch()
  const selected = useStoreSelector(maskEditing, ({ vertexIndex }) => vertexIndex)
  const update = (updates: Partial<BezierMask>) =>
    dispatch({ type: 'UPDATE_BEZIER_MASK', payload: { clipId: clip.id, maskId: mask.id, updates } })
  const rows = rowsOf(mask, update)
  // Taken at the clip's current time, since a path with keyframes can differ from `mask.vertices`.
  const outline = maskPointsAt(mask, useClipTime())
  // Undefined if the selected index lies outside the outline, which hides the rows for the point.
  // With four points that is true of index 4.
  const vertex = outline[selected]
  // An effect that uses the mask already settles that it does not cut the clip, so the checkbox
  // for that is left out.
  const isTaken = clip.effectInstances?.some(({ maskIds }) => maskIds?.includes(mask.id))
  // Goes through `inAllOutlines` because keyframes hold outlines besides `vertices`. Called
  // without a value it clears the point's own feather: with 10 on the mask and 30 on the point,
  // the slider then reads 10. `with` returns a new array but throws for an index outside it, so
  // this may only be called while `vertex` exists.
  const setFeather = (feather?: number) =>
    update(inAllOutlines(mask, outline.length, (all) => all.with(selected, { ...all[selected]!, feather })))
  return (
    <div className="flex flex-col gap-1 px-2 pb-2">
      {rows.choice('mode', 'Modus', MASK_MODES, 'add', { className: 'h-7! w-36' })}
      {rows.slider('opacity', 'Deckkraft', { initial: 100 })}
      {rows.slider('feather', 'Weichzeichnung', { ...PIXELS, max: 200 })}
      {rows.slider('expansion', 'Ausdehnen / Verengen', { ...PIXELS, min: -200, max: 200 })}
      {!isTaken && (
        <CheckRow
          label="Schneidet den Clip aus"
          checked={!mask.isForEffects}
          onChange={(cuts) => update({ isForEffects: !cuts })}
        />
      )}
      {rows.check('inverted', 'Invertieren')}
      <CheckRow
        label="Kurven automatisch glätten"
        checked={Boolean(mask.rotoBezier)}
        onChange={(rotoBezier) =>
          update({ vertices: autoSmoothMaskVertices(mask.vertices, mask.closed ?? true), rotoBezier })
        }
      />
      <MaskPathRows mask={mask} update={update} />
      {vertex && (
        <>
          <ResettableSlider
            label={`Weichzeichnung an Punkt ${selected + 1}`}
            value={vertex.feather ?? mask.feather ?? 0}
            min={0}
            max={200}
            {...PIXELS}
            onChange={setFeather}
          />
          {vertex.feather !== undefined && (
            <SmallButton
              title="Weichzeichnung pro Punkt entfernen (globale Weichzeichnung verwenden)"
              onClick={() => setFeather()}
            >
              Wie die ganze Maske
            </SmallButton>
          )}
        </>
      )}
    </div>
  )
}
