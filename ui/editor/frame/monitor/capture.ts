/** Whether an element of the preview has a picture to draw. */
export function isDrawableMedia(
  element: Element,
): element is HTMLVideoElement | HTMLImageElement | HTMLCanvasElement {
  // From readyState 2 on there is data for the current position. With metadata alone a video
  // already has a size but no picture.
  if (element instanceof HTMLVideoElement) return element.readyState >= 2 && element.videoWidth > 0
  // An image that failed to load is complete too; only its natural width of 0 tells it apart.
  if (element instanceof HTMLImageElement) return element.complete && element.naturalWidth > 0
  return element instanceof HTMLCanvasElement && element.width > 0 && element.height > 0
}

/**
 * Turns the box on screen back into canvas pixels. At scale 2, an element 300 pixels right of the
 * container's edge and 400 wide is drawn at x 150, 200 wide.
 */
function drawElement(context: CanvasRenderingContext2D, element: Element, origin: DOMRect, scale: number) {
  if (!isDrawableMedia(element)) return
  if (element.closest('[data-comparison=original]')) return
  const box = element.getBoundingClientRect()
  const style = getComputedStyle(element)
  const opacity = Number.parseFloat(style.opacity)
  if (box.width < 1 || box.height < 1 || style.visibility === 'hidden' || style.display === 'none') return
  if (opacity === 0) return
  // Alpha and filter are set anew for each element, so none inherits those of the one before.
  context.globalAlpha = Number.isNaN(opacity) ? 1 : opacity
  context.filter = style.filter === 'none' ? 'none' : style.filter
  try {
    context.drawImage(
      element,
      (box.left - origin.left) / scale,
      (box.top - origin.top) / scale,
      box.width / scale,
      box.height / scale,
    )
  } catch {
    // one element without a readable picture must not cost the others
  }
}

/** The preview's current picture as a PNG data address, in canvas pixels however it is zoomed. */
export function capturePreviewFrame(root: ParentNode = document): string | null {
  const container = root.querySelector<HTMLElement>('[data-preview-container]')
  if (!container?.offsetWidth || !container.offsetHeight) return null
  const origin = container.getBoundingClientRect()
  // offsetWidth leaves CSS transforms out and the bounding box has them in, so their ratio is the
  // zoom: 1600 over 800 gives 2.
  const scale = origin.width / container.offsetWidth || 1
  const canvas = document.createElement('canvas')
  canvas.width = container.offsetWidth
  canvas.height = container.offsetHeight
  const context = canvas.getContext('2d')
  if (!context) return null

  const background = getComputedStyle(container).backgroundColor
  if (background !== 'rgba(0, 0, 0, 0)' && background !== 'transparent') {
    context.fillStyle = background
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  // Elements come in document order, so later ones are painted over earlier ones.
  for (const element of container.querySelectorAll('video, canvas, img'))
    drawElement(context, element, origin, scale)
  try {
    // Reading back throws if a picture from another origin was drawn without permission; the
    // caller then gets null.
    return canvas.toDataURL('image/png')
  } catch (error) {
    console.warn('[CompareMenu] Reference frame could not be read back:', error)
    return null
  }
}
