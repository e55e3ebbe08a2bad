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
