/*
 * The dialog that aligns the selected recordings and turns them into one sequence. Confirming runs
 * `sync`, which asks for offsets by the chosen method and puts a question if some recordings were
 * not placed or the method failed. `create` then checks the offsets against the present timeline,
 * closes the dialog, makes the sequence and opens it. Closing during a sync aborts it.
 */
import { useEffect, useRef, useState } from 'react'
import { actionWith } from '@/common/editing'
import { freeNameAmong } from '@/common/names'
import type { SyncOffset } from '@/common/project'
import { inWords } from '@/common/reasons'
import { askConfirm } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { ChoiceRow, EmptyState, Icon, LabeledRow, Modal, ProgressBar, TextInput } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import {
  MULTICAM_SYNC_METHODS,
  nameOf,
  offsetsByNow,
  offsetsOf,
  type SyncEntry,
  type SyncMethod,
  syncEntries,
  unplacedInWords,
} from './entries'

/**
 * Asks before a sequence is made with recordings that could not be aligned; these start together
 * with the first.
 */
const askToGoOn = (text: string) =>
  askConfirm({
    title: 'Multicam-Sequenz',
    text: `${text} Trotzdem erstellen? Diese Aufnahmen beginnen dann mit der ersten.`,
    confirmLabel: 'Trotzdem erstellen',
  })

/**
 * Without a thumbnail the row shows an icon by the kind of medium. A clip of zero length gets no
 * duration.
 */
function EntryRow({ entry, number }: { entry: SyncEntry; number: number }) {
  const { clip, medium } = entry
  return (
    <li className="flex h-11 items-center gap-3 text-xs">
      <span className="w-4 text-right text-muted">{number}</span>
      {medium.thumbnail ? (
        <img src={medium.thumbnail} alt="" className="h-8 w-14 rounded object-cover" />
      ) : (
        <Icon
          name={medium.type === 'audio' ? 'audio' : 'video'}
          size={20}
          className="w-14 text-center text-muted"
        />
      )}
      <span className="min-w-0 flex-1 truncate">{nameOf(entry)}</span>
      {clip.duration > 0 && <span className="text-muted">{clip.duration.toFixed(1)}s</span>}
    </li>
  )
}

/** Makes one sequence of the selected recordings, with all cameras in step. */
export function MulticamSync({ onClose }: { onClose: () => void }) {
  const { getState, dispatch, inOneStep } = useEditor()
  // Taken once on opening, so the list and the sync keep to the same recordings even if the
  // selection changes meanwhile.
  const [entries] = useState(() => syncEntries(getState()))
  const [name, setName] = useState(() => freeNameAmong(getState().compositions, 'Multicam Sequence'))
  const [method, setMethod] = useState<SyncMethod>('audio')
  // From 0 to 100 while a sync runs, null otherwise. 0 already counts as running, so test against
  // null and not for truth.
  const [percent, setPercent] = useState<number | null>(null)
  const stop = useRef<AbortController>(null)
  // Reads the ref at unmount, so it is the latest sync that gets aborted.
  useEffect(() => () => stop.current?.abort(), [])

  const create = (found: SyncOffset[]) => {
    // The timeline may have changed during the sync, so the offsets are worked out again from the
    // present state. Clips that are gone can bring the number below two.
    const offsets = offsetsByNow(getState(), found)
    const clipIds = offsets.map(({ clipId }) => clipId)
    // The dialog closes even when the error message follows.
    onClose()
    if (clipIds.length < 2)
      return void globalToast.error('Zu wenige dieser Aufnahmen liegen noch auf der Timeline.')
    // One step for both actions, so a single undo takes back the sequence and the switch to it.
    inOneStep(
      () => {
        dispatch(actionWith('CREATE_MULTICAM_SEQUENCE', { name, clipIds, offsets, syncMethod: method }))
        // The id exists once the first dispatch has run, so the state has to be read between the
        // two.
        const compositionId = getState().compositions.at(-1)!.id
        dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId } })
      },
      { label: 'Multicam-Sequenz' },
    )
  }
  const sync = async () => {
    stop.current = new AbortController()
    // Kept locally, so the check in `catch` belongs to this run even if the ref has moved on.
    const { signal } = stop.current
    setPercent(0)
    try {
      const offsets = await offsetsOf(method, entries, { onProgress: setPercent, signal })
      const unplaced = unplacedInWords(entries, offsets)
      // Recordings without a place need a confirmation; declining leaves the dialog open with its
      // settings.
      if (!unplaced || (await askToGoOn(`Nicht ausgerichtet: ${unplaced}.`))) create(offsets)
    } catch (error) {
      // An abort comes from closing the dialog, so there is nobody left to ask.
      if (signal.aborted) return
      console.error('[MulticamSync] Sync failed:', error)
      // On consent each recording gets offset 0, so all of them start together.
      if (await askToGoOn(`Sync fehlgeschlagen: ${inWords(error)}`))
        create(entries.map(({ clip }) => ({ clipId: clip.id, offset: 0 })))
    } finally {
      // Also runs after a declined question and makes the confirm button usable again. While a
      // question is open the dialog still counts as syncing.
      setPercent(null)
    }
  }

  // Locks the name, the method, the backdrop and the confirm button, which keeps a second sync
  // from starting beside the first.
  const isSyncing = percent !== null
  return (
    <Modal
      size="md-wide"
      title="Multicam-Sequenz"
      icon="video"
      backdropCloses={isSyncing ? false : undefined}
      onClose={onClose}
      confirmLabel={isSyncing ? 'Synchronisiere…' : 'Sequenz erstellen'}
      confirmDisabled={entries.length < 2 || isSyncing}
      onConfirm={() => void sync()}
    >
      <LabeledRow label="Name">
        <TextInput autoFocus aria-label="Name" value={name} readOnly={isSyncing} onChange={setName} />
      </LabeledRow>
      <ChoiceRow
        label="Sync-Methode"
        fullWidth
        value={method}
        options={MULTICAM_SYNC_METHODS}
        disabled={isSyncing}
        onChange={setMethod}
      />
      {entries.length === 0 ? (
        <EmptyState
          icon="video"
          message="Keine Clips ausgewählt — wähle zuerst mindestens 2 Clips in der Timeline."
        />
      ) : (
        <ul className="max-h-[40vh] overflow-y-auto">
          {entries.map((entry, i) => (
            <EntryRow key={entry.clip.id} entry={entry} number={i + 1} />
          ))}
        </ul>
      )}
      {isSyncing && <ProgressBar value={percent / 100} label="Fortschritt der Synchronisierung" />}
    </Modal>
  )
}
