/*
 * Lists the project's compositions in a dialog and turns clicks and keys on a row into actions on
 * the editor. The dialog itself only creates compositions; each row handles opening, renaming,
 * dissolving, deleting and showing its composition as a source above the timeline. Because one
 * click opens and two rename, a row holds back the first click for a moment. The main composition
 * can only be opened or shown as a source.
 */
import { useEffect, useRef, useState } from 'react'
import { counted, withComma } from '@/common/basics'
import { actionWith, allClips } from '@/common/editing'
import { freeNameAmong } from '@/common/names'
import { type Composition, MAIN_COMPOSITION_ID, type TimelineTrack } from '@/common/project'
import { timelineEnd } from '@/common/timeline'
import type { DialogProps } from '@/ui/editor/features'
import { TextEntry } from '@/ui/editor/kit'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { dissolveCompositions } from '@/ui/editor/timeline'
import { cx, DialogFooter, Icon, IconButton, Modal, PlainButton, TextInput } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'

/** After a click so much time is left for a second one, which renames. */
const DOUBLE_CLICK_MS = 250

function describe({ tracks, resolution }: Composition): string {
  // A composition without a resolution, or with a width of 0, is described without a size.
  const size = resolution?.width ? ` · ${resolution.width}×${resolution.height}` : ''
  return `${counted(tracks.length, 'Spur', 'Spuren')} · ${withComma(timelineEnd(tracks), 1)} s${size}`
}

/**
 * Finds direct uses only: a clip that shows another composition, which in turn shows this one,
 * doesn't count. Rows use it for the open timeline and, before deleting, for the tracks of every
 * composition.
 */
const usesOf = (tracks: TimelineTrack[], id: string) =>
  allClips(tracks).filter((clip) => clip.compositionId === id)

function CompositionRow({ composition, onClose }: { composition: Composition; onClose(): void }) {
  const editor = useEditor()
  const { dispatch } = editor
  const { id: compositionId } = composition
  const isActive = useEditorSelector((state) => compositionId === state.activeCompositionId)
  /** Shown above the open timeline, to take clips from. */
  const sourceId = useEditorSelector(({ pancakeTimeline: { enabled, secondaryCompositionId } }) =>
    enabled ? secondaryCompositionId : null,
  )
  // Without an open source the id is null, which equals no composition, so every row then offers
  // to open one.
  const isSource = compositionId === sourceId
  /** A clip of the open timeline that shows it. */
  const use = useEditorSelector((state) => usesOf(state.tracks, compositionId)[0])
  const select = () => {
    dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId } })
    onClose()
  }
  const remove = () => {
    // Counted before the deletion, while the clips still point to the composition, and over all
    // compositions, as a use may lie in one that isn't open. The state is read at the click, so
    // the row needn't follow every timeline.
    const lost = editor.getState().compositions.flatMap(({ tracks }) => usesOf(tracks, compositionId)).length
    dispatch({ type: 'DELETE_COMPOSITION', payload: { compositionId } })
    // Deleting asks no question first; the warning comes afterwards, and only if clips lose their
    // content.
    if (lost > 0)
      globalToast.warning(
        `${counted(lost, 'Clip zeigt', 'Clips zeigen')} diese Komposition und ${lost === 1 ? 'bleibt' : 'bleiben'} nun leer. Rückgängig holt sie zurück.`,
      )
  }
  const showAsSource = () => {
    // Three cases: with no source open, the view is switched on and this composition put in; with
    // another one open, it is only replaced, since toggling would close the view; if this one is
    // the source, the view is switched off and the source cleared.
    if (isSource || !sourceId) dispatch({ type: 'TOGGLE_PANCAKE_TIMELINE' })
    dispatch(actionWith('SET_PANCAKE_SECONDARY_COMP', isSource ? null : { compositionId }))
  }
  const [isRenaming, setRenaming] = useState(false)
  // A ref, so that the timer outlasts renders and a second click can still reach it.
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined)
  // Closing the dialog within the waiting time would otherwise still open the composition that was
  // clicked.
  useEffect(() => () => clearTimeout(waiting.current), [])
  const isMain = composition.id === MAIN_COMPOSITION_ID
  // The buttons are made transparent rather than removed, so the Tab key reaches them and focus
  // brings them into view. The open composition and the source show theirs all the time.
  const actionClass = cx(
    'flex shrink-0 items-center',
    !isActive && !isSource && 'opacity-0 focus-within:opacity-100 group-hover/comp:opacity-100',
  )
  const button = (icon: string, title: string, onClick: () => void, active?: boolean) => (
    <IconButton size="xs" iconSize={15} {...{ icon, title, onClick, active }} />
  )
  return (
    <li
      className={cx(
        'group/comp flex h-8 items-center gap-1 rounded-lg pr-1 text-[13px]',
        isActive ? 'bg-accent/15' : 'hover:bg-text/6',
      )}
    >
      {isRenaming ? (
        <TextEntry
          initial={composition.name}
          label="Name der Komposition"
          onCommit={(next) => {
            // Compares with the names at the moment of the commit, not with those from when the
            // entry was opened.
            const name = freeNameAmong(editor.getState().compositions, next)
            dispatch({ type: 'RENAME_COMPOSITION', payload: { compositionId, name } })
          }}
          onClose={() => setRenaming(false)}
          className="mx-1 h-6 min-w-0 flex-1 px-1.5"
        />
      ) : (
        <PlainButton
          title={describe(composition)}
          aria-current={isActive || undefined}
          onClick={(event) => {
            // The second click of a pair cancels the opening that the first has scheduled, so a
            // double click renames without leaving the dialog.
            clearTimeout(waiting.current)
            // A detail of 0 means a click made by the keyboard, which has no double click to wait
            // for, and the main composition can't be renamed; both open at once. A first mouse
            // click waits 250 ms, and further ones only cancel.
            if (event.detail === 0 || isMain) select()
            else if (event.detail === 1) waiting.current = setTimeout(select, DOUBLE_CLICK_MS)
          }}
          onDoubleClick={() => !isMain && setRenaming(true)}
          onKeyDown={(event) => {
            // The keyboard's way to rename, as Enter and Space on the row open it.
            if (event.key === 'F2' && !isMain) setRenaming(true)
          }}
          className="flex h-full min-w-0 flex-1 items-center gap-2 px-2 text-left"
        >
          <Icon name="layers" size={15} className="shrink-0 text-muted" />
          <span className="min-w-0 flex-1 truncate">{composition.name}</span>
          <span className="text-muted text-xs tabular-nums">
            {withComma(timelineEnd(composition.tracks), 1)} s
          </span>
        </PlainButton>
      )}
      <span className={actionClass}>
        {!isActive &&
          button(
            'splitscreen',
            isSource ? 'Quelle über der Timeline schließen' : 'Als Quelle über der Timeline öffnen',
            showAsSource,
            isSource,
          )}
        {!isMain &&
          use &&
          button('layers', 'In übergeordnete Timeline auflösen', () => dissolveCompositions(editor, [use]))}
        {!isMain && button('delete', 'Komposition löschen', remove)}
      </span>
    </li>
  )
}

/** All compositions of the project: to open, make, rename, dissolve and delete. */
export function CompositionsDialog({ onClose }: DialogProps) {
  const { dispatch } = useEditor()
  const compositions = useEditorSelector((state) => state.compositions)
  const [name, setName] = useState('')
  const create = () => {
    // With two compositions an empty field suggests “Komposition 3”. After deletions that number
    // may already be in use, so the suggestion has to pass freeNameAmong just like a typed name.
    const wanted = name.trim() || `Komposition ${compositions.length + 1}`
    const payload = { id: `comp-${Date.now()}`, name: freeNameAmong(compositions, wanted) }
    dispatch({ type: 'CREATE_COMPOSITION', payload })
    setName('')
  }
  return (
    <Modal
      title="Compositions"
      icon="layers"
      width={360}
      backdropCloses
      onClose={onClose}
      footer={
        <DialogFooter>
          <form
            className="flex w-full items-center gap-2"
            onSubmit={(event) => {
              // Without this the browser would submit the form itself and load the page anew.
              // Enter in the field and the plus button both arrive here.
              event.preventDefault()
              create()
            }}
          >
            <TextInput
              value={name}
              placeholder="Neue Komposition…"
              aria-label="Name der neuen Komposition"
              onChange={setName}
            />
            <IconButton icon="plus" type="submit" title="Komposition erstellen" />
          </form>
        </DialogFooter>
      }
    >
      <ul className="flex flex-col gap-0.5">
        {compositions.map((composition) => (
          <CompositionRow key={composition.id} composition={composition} onClose={onClose} />
        ))}
      </ul>
    </Modal>
  )
}
