/*
 * Keeps a few pictures of the preview in memory and lays a chosen one over the live picture for
 * comparison. The menu takes and chooses them, the overlay shows the choice, and both read the
 * same module-wide store through useSnapshots, which hides what another editor took. How the two
 * are compared comes from the editor's state instead, so it is changed by a dispatch.
 */
import { createStore } from '@/common/store'
import { useDispatch, useEditor, useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { MenuDivider, MenuHeading, MenuRow } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { capturePreviewFrame } from '../ram'

/** Older ones go: each is a picture of several megabytes. */
const MOST_KEPT = 6

interface Snapshots {
  /** The editor that took them; the next project's has none yet. */
  owner: object | null
  /**
   * Oldest first; each is used as the source of an image.
   */
  pictures: readonly string[]
  /**
   * Index into pictures, or null while none is compared.
   */
  shown: number | null
}

/**
 * One shared object, so that the selector below gives the same result each time for an editor
 * without snapshots.
 */
const NONE: Snapshots = { owner: null, pictures: [], shown: null }

/** Pictures of the preview to compare with, for as long as the project is open; none is part of it. */
const snapshots = createStore(NONE)

function useSnapshots() {
  // The view identifies the editor. Pictures of an earlier one stay in the store, unseen, until
  // the next snapshot replaces them.
  const { view: owner } = useEditor()
  return [useStoreSelector(snapshots, (all) => (all.owner === owner ? all : NONE)), owner] as const
}

async function takeSnapshot(owner: object) {
  const picture = await capturePreviewFrame()
  if (!picture) return globalToast.error('Das Vorschaubild konnte nicht aufgenommen werden.')
  // Read only after the wait, so that a snapshot finished in the meantime is kept.
  const earlier = snapshots.get()
  // Beyond six the oldest falls out and the others move down by one, so a seventh picture is
  // announced as Snapshot 6. Since an index would then mean another picture, the choice is cleared
  // as well.
  const pictures = [...(earlier.owner === owner ? earlier.pictures : []), picture].slice(-MOST_KEPT)
  snapshots.set({ owner, pictures, shown: null })
  globalToast.success(`Snapshot ${pictures.length} aufgenommen`)
}

/** How two pictures can be compared. */
export const COMPARISONS = [
  { value: 'split', label: 'Geteilt', icon: 'vertical_split' },
  { value: 'sideBySide', label: 'Nebeneinander', icon: 'view_column' },
  { value: 'overlay', label: 'Überlagert', icon: 'layers' },
]
const MODES = [...COMPARISONS, { value: 'difference', label: 'Differenz', icon: 'difference' }]

/**
 * A state without a mode counts as split.
 */
const useMode = () => String(useEditorSelector((state) => state.snapshotCompareMode) ?? 'split')

/** Takes and chooses snapshots; rows of the menu of comparisons, which has to close for a photograph. */
export function SnapshotMenu({ closeMenu }: { closeMenu(): void }) {
  const dispatch = useDispatch()
  const [{ pictures, shown }, owner] = useSnapshots()
  const mode = useMode()
  // The label is also the key, so it has to be unique within its list.
  const choice = (icon: string, label: string, isOn: boolean, onClick: () => void) => (
    <MenuRow key={label} role="menuitemradio" aria-checked={isOn} active={isOn} {...{ icon, onClick }}>
      {label}
    </MenuRow>
  )
  return (
    <>
      <MenuDivider />
      <MenuHeading>Snapshots</MenuHeading>
      <MenuRow
        icon="add_a_photo"
        role="menuitem"
        onClick={() => {
          closeMenu()
          void takeSnapshot(owner)
        }}
      >
        Snapshot aufnehmen
      </MenuRow>
      {pictures.map((_, i) =>
        choice('photo', `Snapshot ${i + 1}`, i === shown, () =>
          snapshots.set({ ...snapshots.get(), shown: i === shown ? null : i }),
        ),
      )}
      {shown !== null &&
        MODES.map(({ value, label, icon }) =>
          choice(icon, label, value === mode, () => dispatch({ type: 'SET_SNAPSHOT_MODE', payload: value })),
        )}
    </>
  )
}

/** What each way shows of the snapshot, over the film's picture. */
const LOOKS: Readonly<Record<string, { ending: string; area?: string; picture: string }>> = {
  split: { ending: '', picture: '[clip-path:inset(0_50%_0_0)]' },
  sideBySide: { ending: '', area: 'left-1/2 w-1/2 border-accent border-l bg-surface', picture: '' },
  overlay: { ending: ' (overlay)', picture: 'opacity-50' },
  difference: { ending: ' (difference)', picture: 'mix-blend-difference' },
}

/** `unit` is one pixel of the screen. */
export function SnapshotCompareOverlay({ unit }: { unit: number }) {
  const [{ pictures, shown }] = useSnapshots()
  const mode = useMode()
  const picture = shown === null ? undefined : pictures[shown]
  if (!picture) return null
  // The mode is any string here, so one without an entry takes the look of split.
  const look = LOOKS[mode] ?? LOOKS.split!
  const label = (text: string, place: string) => (
    <span
      className={`absolute rounded bg-scrim text-accent ${place}`}
      style={{ fontSize: 9 * unit, padding: 3 * unit, top: 44 * unit }}
    >
      {text}
    </span>
  )
  // The line and labels stand in a layer of their own above the picture, since its clipping,
  // opacity or blending would otherwise affect them too.
  return (
    <>
      <div
        data-testid="snapshot"
        className={`pointer-events-none absolute inset-y-0 z-[99970] ${look.area ?? 'inset-x-0'} ${look.picture}`}
      >
        <img src={picture} alt="" draggable={false} className="size-full object-contain" />
      </div>
      <div className="pointer-events-none absolute inset-0 z-[99971]">
        {mode === 'split' && (
          <span className="absolute inset-y-0 left-1/2 bg-accent" style={{ width: unit }} />
        )}
        {mode === 'sideBySide' && label('Current', 'left-2')}
        {label(`Snapshot ${shown! + 1}${look.ending}`, mode === 'sideBySide' ? 'left-1/2' : 'left-2')}
      </div>
    </>
  )
}
