/*
 * Holds the image engine that a run draws with and replaces it when it gives nothing. Callers
 * order pictures through `draw`; on a null they can call `switchEngine`, which moves on to an
 * untried engine and keeps that choice in the run's state, so a continued run knows what was
 * tried. `startOver` writes the first engine back and empties the list of tried ones in that
 * state, while this painter itself goes on with its present engine.
 */
import { type ImageEngine, pickImageEngine } from '@/common/generation'
import type { Picture } from '@/common/media'
import type { StepControl } from '@/making/runs'
import type { AutoDeps, Listening, PictureOrder } from '../deps'
import { factsOf } from '../facts'
import type { AutoVideoManifest } from '../records'

/** Without an engine, the run's own draws. */
type Order = Omit<PictureOrder, 'engine' | 'styleLora' | keyof Listening> & { engine?: ImageEngine }

/** Draws the pictures of a run; an engine that gives none makes room for the next one. */
export function createPainter(deps: AutoDeps, ctl: StepControl<AutoVideoManifest>) {
  const { hasKey, tell, localVideoOptions } = deps
  let engine = factsOf(ctl.state()).imageEngine!
  let lastWarning: string | null = null
  // The Set avoids listing the current engine twice and keeps the order, so the first entry stays
  // the engine that `startOver` goes back to.
  const tried = [...new Set([...(ctl.state().triedImageEngines ?? []), engine.id])]

  // Also remembered, so that a caller can tell the last reason when it gives up.
  function warn(message: string) {
    lastWarning = message
    tell({ phase: 'keyframes', status: 'warning', message })
  }

  const listening: Listening = {
    signal: ctl.signal,
    onEvent: ({ summary }) => tell({ phase: 'warning', message: summary }),
  }

  return {
    // A getter, because `switchEngine` assigns a new engine later; a plain property would go on
    // showing the first one.
    get engine() {
      return engine
    },
    tried,
    get lastWarning(): string | null {
      return lastWarning
    },
    warn,
    async draw({ engine: other, ...order }: Order): Promise<Picture | null> {
      if (!deps.drawPicture) throw new Error('Hier lassen sich keine Bilder zeichnen.')
      const loras: Readonly<Record<string, boolean>> = localVideoOptions.styleLoraImage || {}
      // An engine named in the order serves this one picture only; the run's own engine stays.
      const drawing = other ?? engine
      // The style LoRA needs both the brief's wish and an explicit true for the engine that draws.
      const styleLora = ctl.state().brief.styleLora && loras[drawing.id] === true
      const picture = await deps.drawPicture({ ...order, ...listening, engine: drawing, styleLora })
      // After a stop the picture is dropped here, before a caller can store it.
      ctl.throwIfStopped()
      return picture
    },
    /** False when no other engine is there. */
    async switchEngine(): Promise<boolean> {
      // Tried engines are passed off as having no key, which makes `pickImageEngine` choose among
      // the rest.
      const isUntried = (service: string, id: string) => !tried.includes(id) && hasKey(service, id)
      const next = pickImageEngine(null, { hasKey: isUntried }).engine
      if (!next) return false
      warn(`${engine.name} liefert keine Bilder — es wird mit ${next.name} weitergezeichnet.`)
      engine = next
      tried.push(next.id)
      await ctl.keep({ imageEngineId: next.id, triedImageEngines: [...tried] })
      return true
    },
    /** None has drawn anything: whoever tries again begins with the best one. */
    startOver: () => ctl.keep({ imageEngineId: tried[0], triedImageEngines: [] }),
  }
}

export type Painter = ReturnType<typeof createPainter>
