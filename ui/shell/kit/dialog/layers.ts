import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { endingAll } from '@/common/store'
import { isPointerHeld, listen } from '../events'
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

const DOUBLE_CLICK_MS = 400

/** The second of a double click is meant for what the first one closed, not for what lies below. */
function coverPlace({ clientX, clientY }: MouseEvent) {
  const cover = document.createElement('div')
  cover.style = `position:fixed;left:${clientX - 5}px;top:${clientY - 5}px;padding:5px;z-index:${LAYER_ORDER.modal - 10}`
  cover.onmousedown = (event) => event.preventDefault()
  document.body.append(cover)
  setTimeout(() => cover.remove(), DOUBLE_CLICK_MS)
}

let endKeys = () => {}

function push(layer: Layer): () => void {
  if (layers.length === 0) {
    endKeys = endingAll(listen(window, { keydown: escapePopover }, true), listen(window, { keydown: onKey }))
  }
  layers.push(layer)
  let clicked: MouseEvent | null = null
  const click = (event: MouseEvent) => {
    clicked = event.detail === 1 && layer.element()?.contains(event.target as Node) ? event : null
  }
  const endClicks = listen(window, { click }, true)
  return () => {
    endClicks()
    layers.splice(layers.indexOf(layer), 1)
    if (clicked && performance.now() - clicked.timeStamp < DOUBLE_CLICK_MS) coverPlace(clicked)
    if (layers.length === 0) endKeys()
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
