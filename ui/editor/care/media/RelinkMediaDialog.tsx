/*
 * Lists media whose files are gone or were exchanged and links them to files the user picks.
 * Picking a file stores a choice, along with choices for other lost media that seem to have moved
 * with it; nothing in the project changes until a link button is pressed. Choices are kept outside
 * the component and survive closing, whereas the medium named by `linkedAgain` is forgotten then.
 * Opening the dialog also has the files checked, so the list can shrink or grow while it is shown.
 */
import { useEffect } from 'react'
import { filterValues, generateId, mayFail } from '@/common/basics'
import { extensionsOf } from '@/common/media'
import { type MediaItem, neededMedia } from '@/common/project'
import { createStore, shallowEqual } from '@/common/store'
import type { DialogProps } from '@/ui/editor/features'
import { askConfirm } from '@/ui/editor/kit'
import { pathOf } from '@/ui/editor/media'
import { useEditor, useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { Button, DialogFooter, EmptyState, Icon, IconButton, Modal } from '@/ui/shell/kit'
import { checkFiles, lostMedia } from './files'
import { holdsFileOf, linkedAgain, movedAlong, relink } from './relink'

/**
 * All three kinds are offered whatever the medium's own type is.
 */
const MEDIA_FILES = {
  name: 'Media Files',
  extensions: (['video', 'audio', 'image'] as const).flatMap(extensionsOf),
}

/** What was chosen and not linked yet stays chosen when the dialog is closed. */
const chosenFiles = createStore<Record<string, string>>({})

export function RelinkMediaDialog(props: DialogProps) {
  const editor = useEditor()
  const media = useEditorSelector(neededMedia, shallowEqual)
  const again = useStoreSelector(linkedAgain)
  const lost = lostMedia(media)
  // The medium chosen from the menu comes first, unless it is lost itself; then it is already in
  // `lost` and would appear twice with the same key.
  const listed = [...media.filter((item) => item.id === again && !lost.includes(item)), ...lost]
  // These have a file at their path, just not the one they were cut from, so they can be linked
  // without browsing.
  const replaced = lost.filter(({ status }) => status === 'replaced')
  const choices = useStoreSelector(chosenFiles)
  useEffect(() => void checkFiles(editor), [editor])
  const onClose = () => {
    linkedAgain.set(null)
    props.onClose()
  }

  // Picks a file for one medium. A file that is not recognised as the medium's own needs the
  // user's consent, since the clips would show other content; declining leaves the choices as they
  // were.
  const browse = async (item: MediaItem) => {
    await mayFail('Relink browse error:', async () => {
      const api = globalThis.desktopApi!
      // A cancelled dialog gives no first path, and nothing is changed.
      const [path] = await api.dialog.openFile({ properties: ['openFile'], filters: [MEDIA_FILES] })
      if (!path) return
      const isWanted =
        (await holdsFileOf(api, item, path)) ||
        (await askConfirm({
          title: 'Andere Datei auswählen?',
          text: `„${path.split(/[/\\]/).at(-1)}“ ist nicht die Datei, aus der „${item.title || item.name}“ geschnitten wurde. Im Film ist dann ihr Inhalt zu sehen und zu hören.${item.type === 'audio' ? ' Einen neuen Mix hält „Replace Source…“ im Menü der Clips im Takt.' : ''}`,
          confirmLabel: 'Auswählen',
        }))
      if (!isWanted) return
      const along = await movedAlong(api, item, path, lost)
      // The order of the spreads matters: files found along fill gaps, choices made earlier win
      // over them, and the file just picked wins over all. If b already has a choice and picking a
      // also finds files for b and c, b keeps its own and c gets the new one.
      chosenFiles.set((all) => ({ ...along, ...all, [item.id]: path }))
    })
  }
  // By default the path comes from the choices, so callers must pass media that have one; the
  // replaced ones bring pathOf instead.
  const link = (items: readonly MediaItem[], pathFor = ({ id }: MediaItem) => choices[id]!) => {
    // One id for all media of this call, so that they are passed to relink as parts of the same
    // action.
    const partOf = generateId('relink')
    // Not waited for: the choices below are cleared at once, whether or not linking has ended. The
    // path is read before that, as an argument.
    for (const item of items) void relink(editor, item, pathFor(item), partOf)
    linkedAgain.set(null)
    // Drops the choices of the linked media and keeps the others for later.
    chosenFiles.set((all) => filterValues(all, (_, id) => !items.some((item) => item.id === id)))
  }
  // Built from what is listed, so a choice kept for a medium that is no longer listed is not
  // linked.
  const chosen = listed.filter(({ id }) => choices[id])

  return (
    <Modal
      title="Medien neu verknüpfen"
      icon="link"
      size="lg"
      onClose={onClose}
      footer={
        listed.length > 0 && (
          <DialogFooter>
            <Button variant="ghost" onClick={onClose}>
              Schließen
            </Button>
            {replaced.length > 0 && (
              <Button
                title="Die Clips zeigen dann, was jetzt an diesen Stellen liegt"
                onClick={() => {
                  // Links each of these to the path it already has, which accepts the file now
                  // lying there.
                  link(replaced, pathOf)
                  onClose()
                }}
              >
                Neue Datei übernehmen ({replaced.length})
              </Button>
            )}
            {chosen.length > 0 && (
              <Button
                onClick={() => {
                  link(chosen)
                  onClose()
                }}
              >
                Alle verknüpfen ({chosen.length})
              </Button>
            )}
          </DialogFooter>
        )
      }
    >
      {listed.length === 0 ? (
        <EmptyState icon="checkCircle" message="Alle Mediendateien sind verknüpft und verfügbar." />
      ) : (
        <ul className="max-h-[50vh] overflow-y-auto">
          {listed.map((item) => {
            const choice = choices[item.id]
            // A check mark also shows for a lost medium with a choice, although it is not linked
            // yet; the link button on its row tells the difference.
            const isFound = choice || !lost.includes(item)
            return (
              <li
                key={item.id}
                title={choice ?? (item.path || item.url || 'Pfad nicht gefunden')}
                className="flex h-9 items-center gap-2 border-line border-b text-[13px]"
              >
                <Icon
                  name={isFound ? 'check' : 'alertTriangle'}
                  size={16}
                  className={isFound ? 'text-accent' : 'text-error'}
                />
                <span className="min-w-0 flex-1 truncate">{item.title || item.name || 'Unbenannt'}</span>
                {item.status === 'replaced' && <span className="text-muted text-xs">andere Datei</span>}
                <IconButton icon="folder" title="Ersatzdatei suchen" onClick={() => void browse(item)} />
                {choice && <IconButton icon="link" title="Neu verknüpfen" onClick={() => link([item])} />}
              </li>
            )
          })}
        </ul>
      )}
    </Modal>
  )
}
