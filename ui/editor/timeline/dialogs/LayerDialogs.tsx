/*
 * Two forms ask how chosen clips are to be combined and hand the answer to whoever opened them.
 * What is typed stays in local state and leaves only through `onConfirm`; cancelling drops it.
 * Neither form reads or changes the project, so the caller turns the result into edits and takes
 * the form off the screen.
 */
import { useState } from 'react'
import { ChoiceField, Modal, TextInput } from '@/ui/shell/kit'
import { NumberText } from './NumberText'
import type { SequenceSettings } from './sequence'

/** What goes with the clips into the new composition. */
const ATTRIBUTE_MODES = [{ value: 'move-all', label: 'Alle Attribute in die neue Komposition' }]

interface DialogProps<Result> {
  clipCount: number
  onConfirm(result: Result): void
  onCancel(): void
}

/**
 * `mode` goes out as the plain string of the chosen option.
 */
interface PreComposeProps extends DialogProps<{ name: string; mode: string }> {
  /** What the composition is called when nobody says anything else. */
  usualName: string
}

export function PreComposeDialog({ clipCount, usualName, onConfirm, onCancel }: PreComposeProps) {
  // `usualName` counts on the first render only: if it changes while the form is open, the typed
  // text stays, and just the fallback for an empty name follows.
  const [name, setName] = useState(usualName)
  const [mode, setMode] = useState('move-all')
  return (
    <Modal
      title={`Pre-compose · ${clipCount} Layer`}
      icon="layers"
      width={340}
      onClose={onCancel}
      onConfirm={() => onConfirm({ name: name.trim() || usualName, mode })}
    >
      <TextInput
        label="Name"
        autoFocus
        value={name}
        onFocus={(event) => event.target.select()}
        onChange={setName}
      />
      <ChoiceField label="Attribute" value={mode} options={ATTRIBUTE_MODES} onChange={setMode} />
    </Modal>
  )
}

/**
 * Both values go out together. With an overlap of 0.5, a clip that follows one ending at 3 s is
 * meant to begin at 2.5 s; the checkbox adds fades over that half second.
 */
export function SequenceLayersDialog({ clipCount, onConfirm, onCancel }: DialogProps<SequenceSettings>) {
  const [overlap, setOverlap] = useState(0)
  const [addTransition, setAddTransition] = useState(false)
  return (
    <Modal
      variant="plain"
      title={`Sequence ${clipCount} Layers`}
      width={300}
      onClose={onCancel}
      bodyClassName="my-4 flex flex-col gap-3"
      onConfirm={() => onConfirm({ overlap, addTransition })}
    >
      <NumberText
        autoFocus
        label="Overlap (seconds)"
        step={0.1}
        min={0}
        value={overlap}
        fallback={0}
        onChange={setOverlap}
      />
      <label className="flex items-center gap-2 text-[13px]">
        <input
          type="checkbox"
          checked={addTransition}
          onChange={(event) => setAddTransition(event.target.checked)}
        />
        Überblendung an Überlappungen einfügen
      </label>
    </Modal>
  )
}
