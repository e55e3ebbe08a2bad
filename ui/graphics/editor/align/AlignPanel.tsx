/*
 * Offers the buttons that align or distribute the selected layers, and carries out what is chosen.
 * For each operation a reason for refusal is worked out from the selection, the target and the
 * playback time; null leaves its button usable. A click measures the layers at the present time,
 * has the new positions worked out, and writes each with a command of its own.
 */
import { useState } from 'react'
import { counted } from '@/common/basics'
import { shallowEqual } from '@/common/store'
import { choicesOf, EmptyState, IconButton, LabeledRow, SegmentedControl } from '@/ui/shell/kit'
import { useGraphicEditor } from '../editing'
import { measuredLayerTree } from '../hit'
import { useSelectedLayers } from '../inspector'
import { editKey } from '../properties'
import { graphicViewStore, useGraphicView } from '../view'
import { type AlignOperation, type AlignTarget, alignPositionChanges, refusalToAlign } from './align'

const TARGETS = choicesOf({ comp: 'Komposition', selection: 'Auswahl' })

interface Choice {
  operation: AlignOperation
  label: string
  icon: string
}

const ALIGNMENTS: readonly Choice[] = [
  { operation: 'left', label: 'Links ausrichten', icon: 'align_horizontal_left' },
  { operation: 'hcenter', label: 'Horizontal zentrieren', icon: 'align_horizontal_center' },
  { operation: 'right', label: 'Rechts ausrichten', icon: 'align_horizontal_right' },
  { operation: 'top', label: 'Oben ausrichten', icon: 'align_vertical_top' },
  { operation: 'vcenter', label: 'Vertikal zentrieren', icon: 'align_vertical_center' },
  { operation: 'bottom', label: 'Unten ausrichten', icon: 'align_vertical_bottom' },
]

const DISTRIBUTIONS: readonly Choice[] = [
  { operation: 'hdistribute', label: 'Horizontal verteilen', icon: 'horizontal_distribute' },
  { operation: 'vdistribute', label: 'Vertikal verteilen', icon: 'vertical_distribute' },
]

/**
 * Zero gets words of its own: 0 gives "Keine Ebene ausgewählt", while from 1 on the number is
 * shown with the singular or plural.
 */
const selectionLabel = (count: number) =>
  `${count === 0 ? 'Keine Ebene' : counted(count, 'Ebene', 'Ebenen')} ausgewählt`

export function AlignPanel() {
  const { doc, comp, compId, run } = useGraphicEditor()
  const selected = useSelectedLayers(comp)
  const [target, setTarget] = useState<AlignTarget>('comp')
  // While the graphic plays, only what changes for a button is drawn anew.
  const refusals = useGraphicView(
    ({ time }) =>
      Object.fromEntries(
        [...ALIGNMENTS, ...DISTRIBUTIONS].map(({ operation }) => [
          operation,
          refusalToAlign(selected, operation, target, time),
        ]),
      ),
    shallowEqual,
  )
  // React needs the same hooks in the same order at each render, so this return has to stay below
  // all of them.
  if (!comp) return <EmptyState icon="align_horizontal_center" message="Keine Komposition" />

  const align = (operation: AlignOperation) => {
    // The time is read at the click and not taken from the render: the panel isn't drawn anew for
    // each step of playback, so a time from there could be out of date.
    const { time } = graphicViewStore.get()
    const ids = selected.map(({ id }) => id)
    // Document and composition id can be asserted here, because the buttons exist only once a
    // composition was found.
    const frame = measuredLayerTree(doc!, compId!, ids, time)
    // All commands of one click share this key, so that moving several layers can be joined into
    // one edit.
    const coalesceKey = editKey('align')
    // The list is complete before the loop writes its first position. Each layer is thus placed by
    // the frame as it was at the click, and not by neighbours that have already moved.
    for (const { layerId, value } of alignPositionChanges(comp, frame, ids, operation, target, time))
      run('prop.set', { compId, layerId, path: 'transform/position', value }, { coalesceKey })
  }

  const group = (label: string, choices: readonly Choice[]) => (
    <div>
      <p className="mb-1 text-[11px] text-muted">{label}</p>
      <div role="toolbar" aria-label={label} className="flex flex-wrap gap-1">
        {choices.map(({ operation, label: name, icon }) => {
          // The same reason disables the button and is added to its title, so the user can read
          // why it can't be used.
          const reason = refusals[operation] ?? null
          return (
            <IconButton
              key={operation}
              icon={icon}
              aria-label={name}
              title={reason ? `${name}: ${reason}` : name}
              disabled={reason !== null}
              onClick={() => align(operation)}
            />
          )
        })}
      </div>
    </div>
  )

  return (
    <div className="flex flex-col gap-3 overflow-y-auto p-3">
      <LabeledRow label="Ausrichten an">
        <SegmentedControl
          ariaLabel="Ausrichten an"
          value={target}
          options={TARGETS}
          onChange={setTarget}
          className="h-7!"
        />
      </LabeledRow>
      {group('Ebenen ausrichten', ALIGNMENTS)}
      {group('Ebenen verteilen', DISTRIBUTIONS)}
      <p className="text-muted text-xs">{selectionLabel(selected.length)}</p>
    </div>
  )
}
