import type { BezierMask } from '@/common/project'
import { CheckRow, ResettableSlider } from '@/ui/editor/kit'
import { maskEditing, outlineEdit } from '@/ui/editor/preview'
import { useDispatch, useStoreSelector } from '@/ui/editor/state'
import { autoSmoothMaskVertices, interpolateVertexKeyframes } from '@/ui/render/geometry'
import { ChoiceRow, SmallButton } from '@/ui/shell/kit'
import { useClip, useClipTime } from '../panel/ClipContext'
import { MaskPathRows } from './MaskPathRows'

const MASK_MODES = [
  { value: 'add', label: 'Hinzufügen' },
  { value: 'subtract', label: 'Abziehen' },
  { value: 'intersect', label: 'Schnittmenge' },
  { value: 'difference', label: 'Differenz' },
]

const ROWS = [
  { key: 'opacity', label: 'Deckkraft', min: 0, max: 100, step: 1, unit: '%', defaultValue: 100 },
  { key: 'feather', label: 'Weichzeichnung', min: 0, max: 200, step: 0.5, unit: 'px', defaultValue: 0 },
  {
    key: 'expansion',
    label: 'Ausdehnen / Verengen',
    min: -200,
    max: 200,
    step: 0.5,
    unit: 'px',
    defaultValue: 0,
  },
] as const

/** Everything that can be set of the mask that is open. */
export function MaskFields({ mask }: { mask: BezierMask }) {
  const { clip } = useClip()
  const dispatch = useDispatch()
  const selected = useStoreSelector(maskEditing, ({ vertexIndex }) => vertexIndex)
  const update = (updates: Partial<BezierMask>) =>
    dispatch({ type: 'UPDATE_BEZIER_MASK', payload: { clipId: clip.id, maskId: mask.id, updates } })
  const time = useClipTime()
  // Where the path is keyed, its points are those of the playhead.
  const outline = interpolateVertexKeyframes(mask.vertices, mask.keyframes?.vertices ?? [], time)
  const vertex = outline[selected]
  const isTaken = clip.effectInstances?.some(({ maskIds }) => maskIds?.includes(mask.id))
  const setFeather = (feather: number | undefined) => {
    const { feather: _, ...others } = vertex!
    const vertices = outline.with(selected, feather === undefined ? others : { ...others, feather })
    dispatch(outlineEdit(clip, mask, vertices, time))
  }
  return (
    <div className="flex flex-col gap-1 px-2 pb-2">
      <ChoiceRow
        label="Modus"
        className="h-7! w-36"
        value={mask.mode ?? 'add'}
        options={MASK_MODES}
        onChange={(mode) => update({ mode })}
      />
      {ROWS.map(({ key, ...row }) => (
        <ResettableSlider
          key={key}
          {...row}
          value={mask[key] ?? row.defaultValue}
          onChange={(value) => update({ [key]: value })}
        />
      ))}
      {!isTaken && (
        <CheckRow
          label="Schneidet den Clip aus"
          checked={!mask.isForEffects}
          onChange={(cuts) => update({ isForEffects: !cuts })}
        />
      )}
      <CheckRow
        label="Invertieren"
        checked={Boolean(mask.inverted)}
        onChange={(inverted) => update({ inverted })}
      />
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
            value={vertex.feather ?? 0}
            min={0}
            max={200}
            step={0.5}
            unit="px"
            onChange={setFeather}
          />
          {vertex.feather !== undefined && (
            <SmallButton
              title="Weichzeichnung pro Punkt entfernen (globale Weichzeichnung verwenden)"
              onClick={() => setFeather(undefined)}
            >
              Wie die ganze Maske
            </SmallButton>
          )}
        </>
      )}
    </div>
  )
}
