import type { EditorAction } from '@/common/editing'
import {
  applyGraphicCommand,
  canRunGraphicCommand,
  findComp,
  findLayer,
  type GraphicCompBody,
  type GraphicDocument,
  type GraphicLayer,
  graphicViewAt,
  makeGraphicId,
} from '@/common/graphics'
import { frameToTicks, snapTicksToFrame } from '@/common/time'

/** A working copy of a graphic: every command runs on it, and those that changed it are kept as edits. */
export class GraphicEditRunner {
  actions: EditorAction[] = []
  constructor(
    public doc: GraphicDocument,
    readonly compId: string,
    /** What the model is told beside the result. */
    readonly warnings: string[] = [],
  ) {}

  get comp(): GraphicCompBody {
    const comp = findComp(this.doc, this.compId)
    if (!comp) throw new Error('Komposition nicht gefunden')
    return comp
  }

  layer(layerId: string): GraphicLayer {
    const layer = findLayer(this.comp, layerId)
    if (!layer) throw new Error('Ebene nicht gefunden')
    return layer
  }

  /** What a command keeps as it looks, it keeps so at a time. Raises its own reason when it is refused. */
  run(id: string, given: Record<string, unknown> = {}, time = 0) {
    const params = { compId: this.compId, ...given }
    const view = graphicViewAt(this.compId, time)
    const verdict = canRunGraphicCommand(this.doc, { id, params }, view)
    if (verdict !== true) throw new Error(verdict)
    const next = applyGraphicCommand(this.doc, { id, params }, view)
    if (!next || next === this.doc) return
    this.doc = next
    this.actions.push({ type: 'GFX_COMMAND', payload: { id, params, view } })
  }

  /** Sets a value at a time; what is animated already gets a keyframe there. */
  set(layerId: string, path: string, value: unknown, t: number) {
    this.run('prop.set', { layerId, path, value, t, keyId: makeGraphicId('key') })
  }

  /** Does all of it or nothing, tells why it was nothing, and says whether it was done. */
  attempt(name: string, work: () => void): boolean {
    const { doc, actions } = this
    this.actions = [...actions]
    try {
      work()
      return true
    } catch (error) {
      this.doc = doc
      this.actions = actions
      this.warnings.push(`${name}: ${(error as Error).message}`)
      return false
    }
  }

  snap(tick: number): number {
    return snapTicksToFrame(tick, this.comp.fps)
  }

  get frame(): number {
    return frameToTicks(1, this.comp.fps)
  }
}
