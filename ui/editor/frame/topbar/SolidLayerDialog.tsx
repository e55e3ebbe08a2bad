/*
 * Asks for the name, colour and size of a new colour layer and lists the layers that already
 * exist. The draft lives in local state, and the text field, colour inputs, swatches, number
 * fields and size presets all write to it through one function. Only confirming hands the draft to
 * the caller, whereas removing an existing layer is passed on at once.
 */
import { useState } from 'react'
import type { BackgroundLayer } from '@/common/project'
import { HexField, StaticSection } from '@/ui/editor/kit'
import {
  ChoiceRow,
  IconButton,
  InlineNumberField,
  LabeledRow,
  Modal,
  PlainButton,
  TextInput,
} from '@/ui/shell/kit'

/**
 * Keep these in lower case: the pressed swatch is found by comparing them with the lower-cased
 * colour of the draft, so "#CC3333" still marks the first one.
 */
const SOLID_LAYER_SWATCHES = [
  '#cc3333',
  '#e8a13f',
  '#f3e02b',
  '#3fa9f5',
  '#00ffd5',
  '#7c3aed',
  '#ffffff',
  '#0c0f0f',
]

/**
 * Each pair of width and height must occur only once, since the pair serves as the option's value
 * and is how a chosen preset is found again.
 */
const SOLID_LAYER_SIZES = [
  { label: 'HD 1080p', width: 1920, height: 1080 },
  { label: 'UHD 4K', width: 3840, height: 2160 },
  { label: 'Vertikal 9:16', width: 1080, height: 1920 },
  { label: 'Quadrat 1:1', width: 1080, height: 1080 },
]

/**
 * Required makes the four members certain here, so the dialog needs no fallbacks for its own
 * draft.
 */
type SolidLayer = Required<Pick<BackgroundLayer, 'name' | 'color' | 'width' | 'height'>>

/**
 * Shared by the dialog and its list. Both members are optional, so the dialog can also be used
 * just for creating.
 */
interface ExistingLayersProps {
  existingLayers?: readonly BackgroundLayer[]
  onRemove?: (id: string) => void
}

interface SolidLayerDialogProps extends ExistingLayersProps {
  onConfirm: (layer: SolidLayer) => void
  onCancel: () => void
}

/**
 * Makes one string from a size, such as "1920x1080", because the choice row works with single
 * values and two size objects would never be equal by identity.
 */
const sizeKey = ({ width, height }: { width: number; height: number }) => `${width}x${height}`

/**
 * Stored layers may lack a name or colour, unlike the draft, so each row has fallbacks: black for
 * the colour and a general label for the name.
 */
const ExistingLayers = ({ existingLayers = [], onRemove }: ExistingLayersProps) => (
  <StaticSection title="Farbflächen" icon="layers" badge={existingLayers.length}>
    {existingLayers.map(({ id, name, color, width, height }) => (
      <div key={id} className="flex h-8 items-center gap-2 text-xs">
        <span className="size-5 rounded border border-line" style={{ background: color || '#000000' }} />
        <span className="min-w-0 flex-1 truncate">{name || 'Solid Layer'}</span>
        <span className="text-muted">
          {width}×{height}
        </span>
        <IconButton
          icon="delete"
          size="xs"
          title="Farbfläche entfernen"
          aria-label={`${name || 'Farbfläche'} entfernen`}
          onClick={() => onRemove?.(id)}
        />
      </div>
    ))}
  </StaticSection>
)

/**
 * The list of existing layers is shown only when it has entries; the default of an empty array
 * lets its length be read without a check.
 */
export function SolidLayerDialog(props: SolidLayerDialogProps) {
  const { onConfirm, onCancel, existingLayers = [], onRemove } = props
  // These values count only when the dialog mounts. The size equals the first preset and the
  // colour the first swatch, so both are marked from the start.
  const [layer, setLayer] = useState<SolidLayer>({
    name: 'Solid Layer',
    color: '#cc3333',
    width: 1920,
    height: 1080,
  })
  // Merges into the latest draft rather than the one of this render, so two changes in quick
  // succession do not undo each other.
  const change = (partial: Partial<SolidLayer>) => setLayer((current) => ({ ...current, ...partial }))
  const { name, color, width, height } = layer
  return (
    <Modal
      title="Neue Farbfläche"
      icon="square"
      width={380}
      onClose={onCancel}
      confirmLabel="Erstellen"
      onConfirm={() => onConfirm(layer)}
    >
      {existingLayers.length > 0 && <ExistingLayers {...{ existingLayers, onRemove }} />}
      <StaticSection title="Eigenschaften" icon="sliders">
        <LabeledRow label="Name" htmlFor="solid-layer-name">
          <TextInput
            id="solid-layer-name"
            autoFocus
            value={name}
            onChange={(name) => change({ name })}
            size="xs"
          />
        </LabeledRow>
        <LabeledRow label="Farbe">
          <input
            type="color"
            title="Farbe wählen"
            aria-label="Farbe wählen"
            value={color}
            onChange={(event) => change({ color: event.target.value })}
            className="size-7 rounded border border-line bg-transparent"
          />
          <HexField color={color} onChange={(hex) => change({ color: hex })} />
        </LabeledRow>
        <div className="flex gap-1.5">
          {SOLID_LAYER_SWATCHES.map((swatch) => (
            <PlainButton
              key={swatch}
              title={swatch}
              aria-label={`Farbe ${swatch}`}
              aria-pressed={swatch === color.toLowerCase()}
              onClick={() => change({ color: swatch })}
              style={{ background: swatch }}
              className="size-7 rounded-full border border-line ring-accent ring-offset-surface-1 aria-pressed:ring-2 aria-pressed:ring-offset-2"
            />
          ))}
        </div>
        <LabeledRow label="Größe">
          <InlineNumberField value={width} min={1} onChange={(next) => change({ width: next })} />
          <span className="text-muted text-xs">×</span>
          <InlineNumberField value={height} min={1} onChange={(next) => change({ height: next })} />
        </LabeledRow>
        <ChoiceRow
          label="Vorlage"
          placeholder="Frei"
          value={SOLID_LAYER_SIZES.some((size) => sizeKey(size) === sizeKey(layer)) ? sizeKey(layer) : ''}
          options={SOLID_LAYER_SIZES.map((size) => ({
            value: sizeKey(size),
            label: size.label,
            title: `${size.width} × ${size.height}`,
          }))}
          onChange={(value) => {
            // Translates the key back into a size: "1080x1920" finds the vertical entry and sets
            // width 1080 and height 1920. A value that belongs to no preset, such as the empty one
            // for a free size, leaves the draft as it is.
            const size = SOLID_LAYER_SIZES.find((entry) => sizeKey(entry) === value)
            if (size) change({ width: size.width, height: size.height })
          }}
        />
      </StaticSection>
    </Modal>
  )
}
