/*
 * Holds the forms for stretching, sequencing and precomposing layers. Each keeps its inputs in
 * local state and builds the command's parameters from them and from the menu entry at every
 * render. CommandDialog checks these parameters and runs the command, so no form decides for
 * itself whether it may run. Sequencing also tries the command out beforehand to warn of layers
 * that would start too late.
 */
import { useState } from 'react'
import { counted, mapValues } from '@/common/basics'
import {
  applyGraphicCommand,
  findComp,
  type GraphicDocument,
  nextPrecompName,
  SEQUENCE_MODES,
  STRETCH_ANCHORS,
} from '@/common/graphics'
import { ChoiceRow, choicesOf, InlineNumberField, inputClass, LabeledRow } from '@/ui/shell/kit'
import { CommandDialog, type CommandRunner } from './CommandDialog'

export interface CommandFormProps extends CommandRunner {
  /** The parameters of the menu's entry. */
  start: { compId?: string | null; layerIds?: readonly string[]; stretch?: number }
  doc: GraphicDocument | null
}

/**
 * The document is taken out of the props only so that it is not passed on to CommandDialog.
 */
export function StretchDialog({ start, doc: _, ...runner }: CommandFormProps) {
  const { compId, layerIds = [] } = start
  // The entry's value counts only when the dialog mounts; a later change of start does not reach
  // the state. Without one it begins at 100 percent.
  const [stretch, setStretch] = useState(start.stretch ?? 100)
  const [anchor, setAnchor] = useState('in')
  return (
    <CommandDialog
      {...runner}
      title="Dehnung"
      subtitle={layerIds.length > 1 ? `${layerIds.length} Ebenen` : 'Negative Werte spielen rückwärts'}
      commandId="layer.stretch"
      params={{ compId, layerIds, stretch, anchor }}
    >
      <LabeledRow label="Dehnung">
        <InlineNumberField
          value={stretch}
          step={0.1}
          unit=" %"
          title="Dehnung in Prozent"
          onChange={setStretch}
        />
      </LabeledRow>
      <ChoiceRow
        label="Fixpunkt"
        fullWidth
        value={anchor}
        options={choicesOf(mapValues(STRETCH_ANCHORS, ({ label }) => label))}
        onChange={setAnchor}
      />
    </CommandDialog>
  )
}

export function SequenceLayersDialog({ start, doc, ...runner }: CommandFormProps) {
  const { compId, layerIds = [] } = start
  const [mode, setMode] = useState('end')
  const [offsetFrames, setOffset] = useState(0)
  const [overlapFrames, setOverlap] = useState(0)
  // Decides which of the two numbers the field shows and changes. The other keeps its value, so
  // switching the mode back brings it up again.
  const overlaps = mode === 'end'
  // Both numbers go to the command in every mode, also the one that is not shown.
  const params = { compId, layerIds, mode, offsetFrames, overlapFrames }
  // New layers last as long as their composition.
  const comp = findComp(applyGraphicCommand(doc, { id: 'layer.sequence', params }), compId)
  // The command was only applied to get a result to look at; the editor's document stays as it is.
  // With a duration of 100, a chosen layer starting at 100 is counted and one at 99 is not.
  // Without a composition this is undefined and no warning appears.
  const unseen = comp?.layers.filter(({ id, inPoint }) => layerIds.includes(id) && inPoint >= comp.duration)
  return (
    <CommandDialog
      {...runner}
      title="Ebenen sequenzieren"
      subtitle="In der Reihenfolge der Auswahl"
      commandId="layer.sequence"
      params={params}
    >
      <ChoiceRow
        label="Modus"
        fullWidth
        value={mode}
        options={choicesOf(SEQUENCE_MODES)}
        onChange={setMode}
      />
      <LabeledRow label={overlaps ? 'Überlappung' : 'Versatz'}>
        <InlineNumberField
          value={overlaps ? overlapFrames : offsetFrames}
          unit=" F"
          title={`${overlaps ? 'Überlappung' : 'Versatz'} in Frames`}
          onChange={overlaps ? setOverlap : setOffset}
        />
      </LabeledRow>
      {unseen && unseen.length > 0 && (
        <p className="text-warning text-xs">
          {counted(unseen.length, 'Ebene begänne', 'Ebenen begännen')} erst nach dem Ende der Komposition.
          Kürze die Ebenen zuerst, um alle zu sehen.
        </p>
      )}
    </CommandDialog>
  )
}

export function PrecomposeDialog({ start, doc, ...runner }: CommandFormProps) {
  const { compId, layerIds } = start
  // A name that is empty or only blanks is left out of the parameters, and the placeholder shows
  // the next free name meanwhile. "  Intro " is sent as "Intro".
  const [name, setName] = useState('')
  return (
    <CommandDialog
      {...runner}
      title="Vorkomponieren"
      subtitle="Die Auswahl wird in eine neue Komposition verschoben"
      commandId="layer.precompose"
      params={{ compId, layerIds, ...(name.trim() && { name: name.trim() }) }}
    >
      <LabeledRow label="Name">
        <input
          autoFocus
          aria-label="Name der neuen Komposition"
          placeholder={doc ? nextPrecompName(doc) : ''}
          value={name}
          onChange={(event) => setName(event.target.value)}
          className={`${inputClass({ size: 'xs', fullWidth: false })} w-48`}
        />
      </LabeledRow>
    </CommandDialog>
  )
}
