import { counted } from '@/common/basics'
import { imageEngineById } from '@/common/generation'
import type { StepControl } from '@/making/runs'
import type { AutoDeps } from '../deps'
import type { AutoVideoManifest } from '../records'
import { type DrawingTools, drawSheets, type FilmPictures } from './drawSheets'

const LOOKS_AT_PICTURES = 'comfy:qwen-image-edit'

/** An engine that only reads words can't draw a face after a film: another one draws these people. */
export async function drawFaces(
  film: FilmPictures,
  deps: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
  tools: DrawingTools,
): Promise<void> {
  const { painter } = tools
  const people = new Set(Object.keys(film.faces ?? {}))
  if (people.size === 0 || painter.engine.refImages) return
  const engine = imageEngineById(LOOKS_AT_PICTURES)!
  const warn = (message: string) =>
    deps.tell({ phase: 'warning', message: `Gesichter aus der Vorlage: ${message}` })
  if (!deps.hasKey(engine.keyService, engine.id))
    return warn(
      `${painter.engine.name} nimmt keine Bilder an und ${engine.name} ist nicht eingerichtet — die Figuren werden nach Worten gezeichnet.`,
    )
  const { drawn } = await drawSheets(film, deps, ctl, tools, { engine, only: people })
  if (drawn === 0)
    return warn(`${engine.name} hat keine Figur gezeichnet — sie werden nach Worten gezeichnet.`)
  const count = counted(people.size, 'Figur', 'Figuren')
  deps.tell({
    phase: 'packs',
    status: 'reference',
    message: `${count} mit ${engine.name} aus dem Gesicht der Vorlage gezeichnet — ${painter.engine.name} nimmt keine Bilder an.`,
  })
}
