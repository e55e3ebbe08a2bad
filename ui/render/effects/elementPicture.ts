import { fitInto } from '@/common/geometry'

/** What browsers don't tell the compiler yet: a canvas can hold elements and draw them as they are painted. */
interface ElementDrawing {
  /** Fills the canvas as the element fills the canvas's box. */
  drawElementImage(element: Element, x: number, y: number): void
}

interface ElementCanvas extends HTMLCanvasElement {
  /** Whoever listens for `paint` is called in the next frame, whether something has changed or not. */
  requestPaint(): void
}

/** Without it, effects on what the page itself draws are left out. */
export const drawsElements = () => 'drawElementImage' in CanvasRenderingContext2D.prototype

export const askForPaint = (canvas: HTMLCanvasElement) => (canvas as ElementCanvas).requestPaint()

export const drawElement = (context: CanvasRenderingContext2D, element: Element) =>
  (context as unknown as ElementDrawing).drawElementImage(element, 0, 0)

const UNPLACED = {
  width: '',
  height: '',
  margin: '',
  flexShrink: '',
  transformOrigin: '',
  transform: '',
  clipPath: '',
}

/** What puts a canvas's pixels where its box shows them, and what of them it shows. */
function placeIn(
  { width, height, offsetWidth, offsetHeight }: HTMLCanvasElement,
  { objectFit, objectPosition }: Pick<CSSStyleDeclaration, 'objectFit' | 'objectPosition'>,
): typeof UNPLACED {
  const box = { width: offsetWidth, height: offsetHeight }
  const isFitted = objectFit === 'contain' || objectFit === 'cover'
  const shown = isFitted ? fitInto({ width, height }, box, objectFit) : box
  const [partX = 50, partY = 50] = objectPosition.split(' ').map(Number.parseFloat)
  const x = ((box.width - shown.width) * partX) / 100
  const y = ((box.height - shown.height) * partY) / 100
  const scaleX = (shown.width / width) * devicePixelRatio
  const scaleY = (shown.height / height) * devicePixelRatio
  const insets = [
    -y / scaleY,
    width - (box.width - x) / scaleX,
    height - (box.height - y) / scaleY,
    -x / scaleX,
  ]
  return {
    // A smaller box would cut pixels off before they are scaled; for all around it the canvas stays as large as it was.
    width: `${width}px`,
    height: `${height}px`,
    margin: `0 ${box.width - width}px ${box.height - height}px 0`,
    flexShrink: '0',
    transformOrigin: '0 0',
    transform: `translate(${x}px, ${y}px) scale(${scaleX}, ${scaleY})`,
    clipPath: objectFit === 'cover' ? `inset(${insets.map((side) => `${side}px`).join(' ')})` : '',
  }
}

/** What the place of each canvas follows from. */
const placed = new WeakMap<HTMLCanvasElement, string>()

/** Deeper ones belong to the canvas that holds them. */
const canvasesIn = (root: Element) =>
  [...root.querySelectorAll('canvas')].filter(
    (canvas) => canvas.parentElement!.closest('canvas') === root.closest('canvas'),
  )

/**
 * Canvases inside of a canvas are painted by pixels of the screen from where their coordinates begin, whatever their
 * boxes are: only a transform brings them to their place. Answers whether one wasn't there.
 */
export function placeCanvases(root: Element): boolean {
  let hasMoved = false
  for (const canvas of canvasesIn(root)) {
    const { width, height } = canvas
    if (!width || !height) continue
    const { objectFit, objectPosition } = getComputedStyle(canvas)
    const { offsetWidth, offsetHeight } = canvas.parentElement!
    const key = [width, height, offsetWidth, offsetHeight, objectFit, objectPosition, devicePixelRatio].join()
    if (placed.get(canvas) === key) continue
    hasMoved = true
    placed.set(canvas, key)
    Object.assign(canvas.style, UNPLACED)
    Object.assign(canvas.style, placeIn(canvas, { objectFit, objectPosition }))
  }
  return hasMoved
}

/** For canvases that go back to where the page shows them itself. */
export function releaseCanvases(root: Element): void {
  for (const canvas of canvasesIn(root)) if (placed.delete(canvas)) Object.assign(canvas.style, UNPLACED)
}
