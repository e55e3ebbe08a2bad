import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { isPointerHeld } from '../events'
import { keepTabInside } from './focus'

type LayerKind = 'modal' | 'popover'

interface Layer {
  kind: LayerKind
  element: () => HTMLElement | null
  /** Null while the user can't close it. */
  close: () => (() => void) | null
}

const layers: Layer[] = []
const top = (kind: LayerKind) => layers.findLast((layer) => layer.kind === kind)
const modalCount = () => layers.filter(({ kind }) => kind === 'modal').length

/** While true, keys belong to a dialog: shortcuts of the screens behind it rest. */
export const isModalOpen = (): boolean => modalCount() > 0

/** Whether Escape closes a menu or the like; focus may still be outside of it. */
export const isPopoverOpen = (): boolean => top('popover') !== undefined

const LAYER_ORDER = { modal: 1000 }
export const modalOrder = (level: number): number => LAYER_ORDER.modal + 10 * level
/** Above the dialogs that are open, below the next one. */
export const popoverOrder = (): number => modalOrder(modalCount()) - 5

// Popovers take their Escape first; dialogs let a field inside of them use it.
function escapePopover(event: KeyboardEvent) {
  if (event.key !== 'Escape' || event.isComposing || isPointerHeld()) return
  const layer = layers.at(-1)
  if (layer?.kind !== 'popover') return
  event.preventDefault()
  event.stopImmediatePropagation()
  layer.close()?.()
}

const WRITING = 'input:not([type=range],[type=checkbox],[type=radio]),textarea,[contenteditable=true]'

/** Marks the dialog's text alone: what is marked behind it would stay so when it is gone. */
function markInside(element: HTMLElement | null, event: KeyboardEvent) {
  if (!element || (event.target instanceof Element && event.target.closest(WRITING))) return
  event.preventDefault()
  getSelection()?.selectAllChildren(element)
}

function onKey(event: KeyboardEvent) {
  if (event.defaultPrevented || event.isComposing) return
  // One listener for all dialogs: with one each, closing the upper one would reach the lower one too.
  const layer = top('modal')
  if (!layer) return
  if (event.key === 'Escape') layer.close()?.()
  else if (event.key === 'Tab') keepTabInside(layer.element(), event)
  else if ((event.ctrlKey || event.metaKey) && event.key === 'a') markInside(layer.element(), event)
}

function push(layer: Layer): () => void {
  if (layers.length === 0) {
    addEventListener('keydown', escapePopover, true)
    addEventListener('keydown', onKey)
  }
  layers.push(layer)
  return () => {
    layers.splice(layers.indexOf(layer), 1)
    if (layers.length > 0) return
    removeEventListener('keydown', escapePopover, true)
    removeEventListener('keydown', onKey)
  }
}

/** Puts a floating element on the page's one stack; answers its level among dialogs. */
export function useLayer(
  kind: LayerKind,
  open: boolean,
  element: RefObject<HTMLElement | null>,
  close: (() => void) | null,
): number {
  const latest = useRef(close)
  latest.current = close
  const [level, setLevel] = useState(0)
  useLayoutEffect(() => {
    if (!open) return
    setLevel(modalCount())
    return push({ kind, element: () => element.current, close: () => latest.current })
  }, [kind, open, element])
  return level
}
