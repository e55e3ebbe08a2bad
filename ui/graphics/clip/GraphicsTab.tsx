import { useState } from 'react'
import { searchable } from '@/common/basics'
import { useEditor, useEditorView } from '@/ui/editor/state'
import { type HomeProjectEntry, useProjects } from '@/ui/projects'
import { Button, EmptyState, ErrorBanner, Icon, SearchField, Spinner } from '@/ui/shell/kit'
import { dragGraphic } from './drop'
import { placeGraphic, placeGraphicLayers } from './place'

const projectOf = ({ id, path, name }: HomeProjectEntry) => ({ id, path: path!, name })

export function GraphicsTab() {
  const editor = useEditor()
  const openPath = useEditorView((view) => view.currentProjectPath)
  const [text, setText] = useState('')
  const [error, setError] = useState<string | null>(null)
  const [busyPath, setBusyPath] = useState<string | null>(null)
  const { projects, loaded, trouble } = useProjects()

  async function insert({ path }: HomeProjectEntry, place: () => Promise<unknown>) {
    setBusyPath(path!)
    setError(null)
    await place().catch((failure: Error) => setError(`Einfügen fehlgeschlagen: ${failure.message}`))
    setBusyPath(null)
  }
  const insertClip = (graphic: HomeProjectEntry) =>
    insert(graphic, () => placeGraphic(editor, projectOf(graphic), { start: editor.playhead.getEditTime() }))
  const insertLayers = (graphic: HomeProjectEntry) =>
    insert(graphic, async () => {
      const notes = await placeGraphicLayers(editor, projectOf(graphic), editor.playhead.getEditTime())
      if (notes.length > 0) setError(`Eingefügt, mit Einschränkungen: ${notes.join(' · ')}`)
    })
  const card = (graphic: HomeProjectEntry) => (
    <li
      key={graphic.path}
      draggable
      onDragStart={({ dataTransfer, currentTarget }) => {
        dragGraphic(dataTransfer, projectOf(graphic))
        // Its picture alone goes along, without the buttons that lie on it.
        dataTransfer.setDragImage(currentTarget.firstElementChild!, 20, 15)
      }}
      className="group relative overflow-hidden rounded-lg border border-line bg-raised"
    >
      <div className="flex aspect-video items-center justify-center bg-black/30 text-muted">
        {graphic.thumbnail && graphic.thumbnail !== 'placeholder' ? (
          <img src={graphic.thumbnail} alt="" draggable={false} className="h-full w-full object-cover" />
        ) : (
          <Icon name="category" size={28} />
        )}
      </div>
      <p className="truncate px-2 py-1.5 text-xs">{graphic.name}</p>
      <div className="absolute inset-x-0 top-0 flex aspect-video flex-wrap content-center items-center justify-center gap-1 bg-black/75 opacity-0 transition-opacity focus-within:opacity-100 group-hover:opacity-100">
        <Button
          loading={busyPath === graphic.path}
          disabled={busyPath !== null}
          onClick={() => void insertClip(graphic)}
        >
          Einfügen
        </Button>
        <Button
          variant="secondary"
          disabled={busyPath !== null}
          title="Als einzelne Form-, Text- und Flächen-Clips einfügen"
          onClick={() => void insertLayers(graphic)}
        >
          Als Ebenen
        </Button>
      </div>
    </li>
  )

  const wanted = searchable(text.trim())
  const shown = projects.filter(
    ({ projectType, path, name }) =>
      projectType === 'graphic' && path && path !== openPath && searchable(name).includes(wanted),
  )
  return (
    <section aria-label="Grafiken" className="flex h-full min-h-0 flex-col gap-2 p-2">
      <SearchField value={text} onChange={setText} placeholder="Grafiken durchsuchen..." wrapper={false} />
      {error && <ErrorBanner error={error} onDismiss={() => setError(null)} />}
      {trouble && <ErrorBanner error={`Grafiken konnten nicht geladen werden: ${trouble}`} />}
      {!loaded ? (
        <Spinner />
      ) : shown.length === 0 ? (
        <EmptyState icon="category" message={wanted ? 'Keine Grafiken gefunden' : 'Noch keine Grafiken.'}>
          {!wanted && 'Lege im Dashboard unter „Grafiken" eine an — oder bitte den KI-Chat darum.'}
        </EmptyState>
      ) : (
        <ul className="grid min-h-0 grid-cols-2 gap-2 overflow-y-auto">{shown.map(card)}</ul>
      )}
    </section>
  )
}
