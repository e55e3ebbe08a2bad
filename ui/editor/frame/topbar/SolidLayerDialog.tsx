import { useState } from 'react'
import type { BackgroundLayer } from '@/common/project'
import { HexField, StaticSection } from '@/ui/editor/kit'
import { IconButton, LabeledRow, Modal, PlainButton, TextInput } from '@/ui/shell/kit'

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

type SolidLayer = Pick<BackgroundLayer, 'name' | 'color'>

interface ExistingLayersProps {
  existingLayers?: readonly BackgroundLayer[]
  onRemove?: (id: string) => void
}

interface SolidLayerDialogProps extends ExistingLayersProps {
  onConfirm: (layer: SolidLayer) => void
  onCancel: () => void
}

const ExistingLayers = ({ existingLayers = [], onRemove }: ExistingLayersProps) => (
  <StaticSection title="Farbflächen" icon="layers" badge={existingLayers.length}>
    {existingLayers.map(({ id, name, color }) => (
      <div key={id} className="flex h-8 items-center gap-2 text-xs">
        <span className="size-5 rounded border border-line" style={{ background: color || '#000000' }} />
        <span className="min-w-0 flex-1 truncate">{name || 'Solid Layer'}</span>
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

export function SolidLayerDialog(props: SolidLayerDialogProps) {
  const { onConfirm, onCancel, existingLayers = [], onRemove } = props
  const [layer, setLayer] = useState<SolidLayer>({ name: 'Solid Layer', color: '#cc3333' })
  const change = (partial: Partial<SolidLayer>) => setLayer((current) => ({ ...current, ...partial }))
  const { name, color } = layer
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
      </StaticSection>
    </Modal>
  )
}
