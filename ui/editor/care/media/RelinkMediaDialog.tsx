import { useEffect } from 'react'
import { extensionsOf } from '@/common/media'
import { type MediaItem, neededMedia } from '@/common/project'
import { createStore, shallowEqual } from '@/common/store'
import type { DialogProps } from '@/ui/editor/features'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { Button, DialogFooter, EmptyState, Icon, IconButton, Modal } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'
import { checkFiles, movedAlong, offlineMedia, relink } from './places'

const MEDIA_FILES = {
  name: 'Media Files',
  extensions: (['video', 'audio', 'image'] as const).flatMap(extensionsOf),
}

/** What was chosen and not linked yet stays chosen when the dialog is closed. */
const chosenFiles = createStore<Record<string, string>>({})

export function RelinkMediaDialog({ onClose }: DialogProps) {
  const editor = useEditor()
  const offline = offlineMedia(useEditorSelector(neededMedia, shallowEqual))
  const choices = useStoreSelector(chosenFiles)
  useEffect(() => void checkFiles(editor), [editor])

  const browse = async (item: MediaItem) => {
    try {
      const api = globalThis.desktopApi!
      const [path] = await api.dialog.openFile({ properties: ['openFile'], filters: [MEDIA_FILES] })
      if (!path) return
      const along = await movedAlong(api, item, path, offline)
      chosenFiles.set((all) => ({ ...along, ...all, [item.id]: path }))
    } catch (error) {
      console.error('Relink browse error:', error)
    }
  }
  const apply = (mediaId: string) => {
    void relink(editor, mediaId, choices[mediaId]!)
    chosenFiles.set(({ [mediaId]: _, ...others }) => others)
  }
  const chosen = offline.filter(({ id }) => choices[id])

  return (
    <Modal
      title="Medien neu verknüpfen"
      icon="link"
      size="lg"
      onClose={onClose}
      footer={
        offline.length > 0 && (
          <DialogFooter>
            <Button variant="ghost" onClick={onClose}>
              Schließen
            </Button>
            {chosen.length > 0 && (
              <Button
                onClick={() => {
                  for (const { id } of chosen) apply(id)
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
      {offline.length === 0 ? (
        <EmptyState icon="checkCircle" message="Alle Mediendateien sind verknüpft und verfügbar." />
      ) : (
        <ul className="max-h-[50vh] overflow-y-auto">
          {offline.map((item) => {
            const choice = choices[item.id]
            return (
              <li
                key={item.id}
                title={choice ?? (item.path || item.url || 'Pfad nicht gefunden')}
                className="flex h-9 items-center gap-2 border-line border-b text-[13px]"
              >
                <Icon
                  name={choice ? 'check' : 'alertTriangle'}
                  size={16}
                  className={choice ? 'text-accent' : 'text-error'}
                />
                <span className="min-w-0 flex-1 truncate">{item.title || item.name || 'Unbenannt'}</span>
                <IconButton icon="folder" title="Ersatzdatei suchen" onClick={() => void browse(item)} />
                {choice && <IconButton icon="link" title="Neu verknüpfen" onClick={() => apply(item.id)} />}
              </li>
            )
          })}
        </ul>
      )}
    </Modal>
  )
}
