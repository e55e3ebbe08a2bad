/*
 * Lets the user cut a clip with a ready-made shape or start drawing a mask by hand. The menu's
 * value is not stored but derived from the clip's `mask` prop. Sliders and the checkbox change
 * that prop through `changeProps`, while choosing a shape hands `editClipProperties` a function
 * that works out the new mask from the clip it is given.
 */
import { useEffect } from 'react'
import { canvasOf } from '@/common/project'
import { CheckRow, FixedSection, rowsOf } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import {
  cuttingMasks,
  DEFAULT_CLIP_MASK,
  MASK_SHAPE_PRESETS,
  type ShapeMask,
  shapeMaskOf,
} from '@/ui/render/masks'
import { ChoiceRow } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { drawnPictureOf } from '../picture/useSourceSize'
import { chosenShape } from './chosenShape'
import { drawMask } from './drawMask'

const NONE = ''
/**
 * Exists only as a menu value; the clip stores it as type `custom` with a null `presetId`.
 */
const DRAWN = '__custom'

const Glyph = ({ outline }: { outline: string }) => (
  <svg aria-hidden="true" viewBox="-50 -50 100 100" width={14} height={14} className="fill-text">
    <path d={outline} />
  </svg>
)

/**
 * Built once when the module loads, with each preset's default parameters, so the icons do not
 * follow the clip's own roundness.
 */
const OPTIONS = [
  { value: NONE, label: 'Keine Maske', icon: 'block' },
  ...MASK_SHAPE_PRESETS.map(({ id, nameDe, defaultParams, outline }) => ({
    value: id,
    label: nameDe,
    icon: <Glyph outline={outline(defaultParams, 1)} />,
  })),
  { value: DRAWN, label: 'Selbst zeichnen', icon: 'draw' },
]

/** Cuts a clip out in a ready-made shape. */
export function MaskChoiceSection() {
  const { clip, changeProps, editClipProperties } = useClip()
  const editor = useEditor()
  const { dispatch } = editor
  const mask = shapeMaskOf(clip.props)
  const isDrawn = mask.enabled && mask.type === 'custom'
  // A mask that is switched off may still carry a `presetId`, but it is shown as "Keine Maske".
  const preset = mask.enabled && !isDrawn ? (mask.presetId ?? NONE) : NONE
  const isShown = preset !== NONE
  const change = (values: Partial<ShapeMask>) => changeProps({ mask: { ...mask, ...values } })

  // Stored as a fraction and shown in whole percent: 0.104 reads 10, and setting 25 stores 0.25.
  const percent = { feather: Math.round(100 * mask.feather) }
  const edge = rowsOf(percent, ({ feather = 0 }) => change({ feather: feather / 100 }))
  // The other parameters are spread in again, since `params` is replaced as a whole.
  const corners = rowsOf(mask.params, ({ roundness = 0 }) =>
    change({ params: { ...mask.params, roundness } }),
  )

  // The picture shows the mask's frame for as long as this section does.
  useEffect(() => {
    // The cleanup also runs when `isShown` turns false, so choosing no mask ends the mode just as
    // unmounting does. Going from one shape to another keeps it true and sends nothing.
    if (!isShown) return
    dispatch({ type: 'SET_MASK_EDITING', payload: true })
    return () => void dispatch({ type: 'SET_MASK_EDITING', payload: false })
  }, [isShown, dispatch])

  function choose(id: string) {
    if (id === DRAWN) {
      // The clip shown here is switched to a drawn mask in any case, since drawing starts on it.
      // Another clip is switched only if it already has drawn masks, and otherwise gets an empty
      // change.
      editClipProperties((one) =>
        one.id === clip.id || one.bezierMasks?.length
          ? { mask: { ...shapeMaskOf(one.props), enabled: true, type: 'custom', presetId: null } }
          : {},
      )
      drawMask(editor, clip)
      return
    }
    const state = editor.getState()
    // The shape is worked out from each clip's own mask and picture size instead of being copied
    // from the clip shown here.
    editClipProperties((one) => {
      const own = shapeMaskOf(one.props)
      const shape = chosenShape(own, id, drawnPictureOf(state, one), canvasOf(state))
      // Without a shape the mask is only switched off and keeps its other settings.
      return { mask: shape ?? { ...own, enabled: false } }
    })
  }

  return (
    <FixedSection
      title="Maskenform"
      icon="shapes"
      hasChanges={mask.enabled}
      onReset={() => changeProps({ mask: { ...DEFAULT_CLIP_MASK } })}
    >
      <ChoiceRow
        label="Form"
        aria-label="Maskenform"
        className="h-7! w-44"
        width="w-52"
        value={isDrawn ? DRAWN : preset}
        options={OPTIONS}
        onChange={choose}
      />
      {!isDrawn && cuttingMasks(clip).length > 0 && (
        <p className="text-[11px] text-muted">Solange es gezeichnete Masken gibt, gelten nur diese.</p>
      )}
      {isShown && (
        <>
          {edge.slider('feather', 'Weiche Kante', { initial: 10 })}
          {mask.params.roundness !== undefined &&
            corners.slider('roundness', 'Rundung', { max: 50, unit: '', initial: 20 })}
          <CheckRow label="Umkehren" checked={mask.invert} onChange={(invert) => change({ invert })} />
        </>
      )}
    </FixedSection>
  )
}
