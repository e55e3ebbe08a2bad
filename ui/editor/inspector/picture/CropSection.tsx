import { ASPECT_RATIOS, aspectRatioById, cropOf, mostCropOf } from '@/common/geometry'
import { frameAspectOf, frameAspectProps, newShapeOf } from '@/common/layout'
import { withClipInSight } from '@/ui/editor/commands'
import { AspectGlyph, FixedSection, ResettableSlider } from '@/ui/editor/kit'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { Button, ChoiceRow } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { NO_CROP } from './frameRules'
import { sourceSizeOf, useSourceSize } from './useSourceSize'

const ORIGINAL = '__none'

function FrameAspectPicker() {
  const { clip, editClipProperties } = useClip()
  const { getState } = useEditor()
  const source = useSourceSize(clip)
  const chosen = frameAspectOf(clip.props, source)
  return (
    <ChoiceRow
      label="Bildformat"
      title="Bildformat dieses Clips"
      aria-label="Bildformat dieses Clips"
      className="h-7! w-32"
      value={chosen?.id ?? ORIGINAL}
      options={[
        { value: ORIGINAL, label: 'Original', icon: 'crop' },
        ...ASPECT_RATIOS.map(({ id, w, h }) => ({
          value: id,
          label: id,
          icon: <AspectGlyph w={w} h={h} />,
        })),
      ]}
      onChange={(value) =>
        editClipProperties((one) =>
          frameAspectProps(aspectRatioById(value), sourceSizeOf(getState(), one), one.props?.rotation),
        )
      }
    />
  )
}

/** Sides in the order of the crop's insets. */
const SIDES = { cropTop: 'Oben', cropRight: 'Rechts', cropBottom: 'Unten', cropLeft: 'Links' }

export function CropSection() {
  const { clip, editClipProperties } = useClip()
  const editor = useEditor()
  const isEdited = useEditorSelector((state) => state.cropEditingClipId === clip.id)
  const crop = cropOf(clip.props ?? {})
  return (
    <FixedSection
      title="Zuschnitt"
      icon="crop"
      hasChanges={crop.some((side) => side > 0)}
      onReset={() => editClipProperties(NO_CROP)}
    >
      {clip.type !== 'shape' && <FrameAspectPicker />}
      {Object.entries(SIDES).map(([key, label], i) => (
        <ResettableSlider
          key={key}
          label={label}
          value={crop[i]!}
          min={0}
          max={mostCropOf(clip.props ?? {}, key)}
          unit="%"
          onChange={(value) =>
            editClipProperties(({ props = {} }) => ({ [key]: Math.min(value, mostCropOf(props, key)) }))
          }
        />
      ))}
      {clip.props?.fitMode === 'cover' && !newShapeOf(clip) && (
        <p className="text-[11px] text-muted">
          Dabei zieht die Maus den Teil des Bildes in den Rahmen, der zu sehen sein soll.
        </p>
      )}
      <Button
        variant="secondary"
        aria-pressed={isEdited}
        onClick={() =>
          isEdited
            ? editor.dispatch({ type: 'CLEAR_CROP_EDITING_CLIP' })
            : withClipInSight(editor, clip, { type: 'SET_CROP_EDITING_CLIP', payload: { clipId: clip.id } })
        }
      >
        {isEdited ? 'Zuschneiden beenden' : 'Im Bild zuschneiden'}
      </Button>
    </FixedSection>
  )
}
