/*
 * Gives tests a small composition and a chainable desk that runs graphic commands on a document.
 * Each command is first checked and then applied to the current document, whose result replaces it
 * for the next one.
 */
import { TICKS_PER_SECOND } from '@/common/time'
import { applyGraphicCommand, canRunGraphicCommand, type GraphicView, graphicViewAt } from './commands'
import { findComp, findProperty, type GraphicDocument, type GraphicLayer, type GraphicLeaf } from './model'

export const SECOND = TICKS_PER_SECOND

export const COMP = {
  width: 1920,
  height: 1080,
  fps: { num: 30, den: 1 },
  duration: 10 * SECOND,
  background: '#000000',
}

/** A document under work: every command must be allowed. */
export class Desk {
  /**
   * Stays undefined until at() is called, and then goes along with each check and command.
   */
  view: GraphicView | undefined
  constructor(public doc: GraphicDocument = applyGraphicCommand(null, { id: 'comp.new', params: COMP })!) {}

  /**
   * Read anew each time, so commands follow a change of the active composition.
   */
  get compId(): string {
    return this.doc.settings.activeCompId!
  }

  get layers(): readonly GraphicLayer[] {
    return findComp(this.doc, this.compId)!.layers
  }

  can(id: string, params: object = {}) {
    return canRunGraphicCommand(this.doc, { id, params: { compId: this.compId, ...params } }, this.view)
  }

  run(id: string, params: object = {}): this {
    // Anything but true is a refusal and ends up in the error message.
    const verdict = this.can(id, params)
    if (verdict !== true) throw new Error(`${id}: ${verdict}`)
    // The caller's params come last and can name another compId.
    this.doc = applyGraphicCommand(this.doc, { id, params: { compId: this.compId, ...params } }, this.view)!
    return this
  }

  layer(id: string): GraphicLayer {
    const found = this.layers.find((layer) => layer.id === id)
    if (!found) throw new Error(`no layer ${id}`)
    return found
  }

  property(layerId: string, path: string): GraphicLeaf {
    const found = findProperty(this.layer(layerId), path)
    if (!found) throw new Error(`no property ${path}`)
    return found
  }

  at(seconds: number): this {
    this.view = graphicViewAt(this.compId, seconds * SECOND)
    return this
  }
}
