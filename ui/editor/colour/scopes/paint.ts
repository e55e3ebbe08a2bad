const SKIPPED = 'svg, [data-comparison=original], img[alt=Reference]'

type Picture = HTMLVideoElement | HTMLImageElement | HTMLCanvasElement

/** Size of what an element has to draw; null while it has nothing. */
function pictureSize(element: Element): { width: number; height: number } | null {
  const size =
    element instanceof HTMLVideoElement
      ? element.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA && {
          width: element.videoWidth,
          height: element.videoHeight,
        }
      : element instanceof HTMLImageElement
        ? element.complete && { width: element.naturalWidth, height: element.naturalHeight }
        : element instanceof HTMLCanvasElement && element
  return size && size.width > 0 && size.height > 0 ? size : null
}

/** Where elements lie: the frame on the screen, and how large it gets. */
interface Frame {
  left: number
  top: number
  /** Painted pixels for each of the screen. */
  onScreen: [x: number, y: number]
  /** Painted pixels for each of the frame itself, however it is zoomed. */
  own: [x: number, y: number]
}

const layers: CanvasRenderingContext2D[] = []

/** A canvas for what is blended or filtered as a whole, one for each level. */
function layerAt(depth: number, { width, height }: HTMLCanvasElement) {
  layers[depth] ??= document.createElement('canvas').getContext('2d')!
  const layer = layers[depth]
  Object.assign(layer.canvas, { width, height })
  return layer
}

/** Lengths of a filter are those of the frame. */
const filterAt = (filter: string, scale: number) =>
  filter.replace(/blur\(([\d.]+)px\)/g, (_, length: string) => `blur(${Number(length) * scale}px)`)

const lengthOf = (text: string, side: number) =>
  text.endsWith('%') ? (Number.parseFloat(text) / 100) * side : Number.parseFloat(text)

/** Cuts as a crop or a wipe does, around the middle of a box. */
function clipTo(context: CanvasRenderingContext2D, shape: string, width: number, height: number) {
  const [, kind, values = ''] = /^(inset|polygon)\((.*)\)$/.exec(shape) ?? []
  if (!kind) return
  context.beginPath()
  if (kind === 'inset') {
    const sides = values.split(' round ')[0]!.split(' ')
    const [top, right = top, bottom = top, left = right] = sides as [string, ...string[]]
    const [x, y] = [lengthOf(left, width), lengthOf(top, height)]
    const [w, h] = [width - x - lengthOf(right, width), height - y - lengthOf(bottom, height)]
    context.rect(x - width / 2, y - height / 2, Math.max(0, w), Math.max(0, h))
  } else
    for (const point of values.split(',')) {
      const [x, y] = point.trim().split(' ') as [string, string]
      context.lineTo(lengthOf(x, width) - width / 2, lengthOf(y, height) - height / 2)
    }
  context.clip()
}

/** The element's middle becomes the origin, with its own turn and size. */
function place(context: CanvasRenderingContext2D, element: HTMLElement, frame: Frame, turn: DOMMatrix) {
  const box = element.getBoundingClientRect()
  const [x, y] = frame.own
  context.setTransform(
    turn.a * x,
    turn.b * y,
    turn.c * x,
    turn.d * y,
    (box.left + box.width / 2 - frame.left) * frame.onScreen[0],
    (box.top + box.height / 2 - frame.top) * frame.onScreen[1],
  )
}

function drawPicture(context: CanvasRenderingContext2D, element: Picture, fit: string) {
  const size = pictureSize(element)
  if (!size) return 0
  const { offsetWidth, offsetHeight } = element
  const factors = [offsetWidth / size.width, offsetHeight / size.height]
  const factor = fit === 'contain' ? Math.min(...factors) : fit === 'cover' ? Math.max(...factors) : 0
  const width = factor ? size.width * factor : offsetWidth
  const height = factor ? size.height * factor : offsetHeight
  context.beginPath()
  context.rect(-offsetWidth / 2, -offsetHeight / 2, offsetWidth, offsetHeight)
  context.clip()
  try {
    context.drawImage(element, -width / 2, -height / 2, width, height)
    return 1
  } catch {
    return 0 // one element without a readable picture must not cost the others
  }
}

const isPlain = (color: string) => color === 'transparent' || color === 'rgba(0, 0, 0, 0)'

/** Tracks have no depth of their own, but that of their clips. */
function depthOf(element: Element): number {
  const { zIndex } = getComputedStyle(element)
  return zIndex === 'auto' ? Math.max(0, ...Array.from(element.children, depthOf)) : Number(zIndex)
}

function frameOf(box: HTMLElement, { width, height }: HTMLCanvasElement): Frame {
  const seen = box.getBoundingClientRect()
  return {
    left: seen.left,
    top: seen.top,
    onScreen: [width / seen.width, height / seen.height],
    own: [width / box.offsetWidth, height / box.offsetHeight],
  }
}

const childrenOf = ({ children }: Element) =>
  [...children].filter((child) => child instanceof HTMLElement).toSorted((a, b) => depthOf(a) - depthOf(b))

function paintIn(box: HTMLElement, onto: CanvasRenderingContext2D, depth: number): number {
  const frame = frameOf(box, onto.canvas)
  return childrenOf(box).reduce((sum, one) => sum + paint(one, onto, frame, new DOMMatrix(), depth), 0)
}

function paint(
  element: HTMLElement,
  onto: CanvasRenderingContext2D,
  frame: Frame,
  turn: DOMMatrix,
  depth: number,
): number {
  if (element.matches(SKIPPED)) return 0
  // Beside what it is compared with, the film's picture is small or cut: all of it counts.
  if (element.matches('[data-comparison=graded]')) return paintIn(element, onto, depth)
  const style = getComputedStyle(element)
  const opacity = Number(style.opacity)
  if (style.display === 'none' || style.visibility === 'hidden' || !opacity) return 0
  const own = style.transform === 'none' ? turn : turn.multiply(new DOMMatrix(style.transform))
  const isWhole =
    opacity < 1 ||
    [style.filter, style.clipPath].some((text) => text !== 'none') ||
    style.mixBlendMode !== 'normal'
  const context = isWhole ? layerAt(depth, onto.canvas) : onto

  context.save()
  place(context, element, frame, own)
  let drawn = 0
  if (!isPlain(style.backgroundColor)) {
    const { offsetWidth: width, offsetHeight: height } = element
    context.fillStyle = style.backgroundColor
    context.fillRect(-width / 2, -height / 2, width, height)
    drawn++
  }
  if (/^(VIDEO|IMG|CANVAS)$/.test(element.tagName))
    drawn += drawPicture(context, element as Picture, style.objectFit)
  context.restore()
  for (const child of childrenOf(element)) drawn += paint(child, context, frame, own, depth + 1)

  if (isWhole && drawn) {
    onto.save()
    if (style.clipPath !== 'none') {
      place(onto, element, frame, own)
      clipTo(onto, style.clipPath, element.offsetWidth, element.offsetHeight)
    }
    onto.resetTransform()
    onto.globalAlpha = opacity
    onto.filter = filterAt(style.filter, frame.own[0])
    if (style.mixBlendMode !== 'normal')
      onto.globalCompositeOperation = style.mixBlendMode as GlobalCompositeOperation
    onto.drawImage(context.canvas, 0, 0)
    onto.restore()
  }
  return drawn
}

/**
 * Paints what the preview shows over the whole canvas: pictures and plain surfaces with their places, looks and
 * blending. Texts and shapes are left out. Answers whether that is all, and no picture is still on its way.
 */
export function paintPreview(context: CanvasRenderingContext2D): boolean {
  const container =
    document.querySelector<HTMLElement>('[data-preview-container=true]') ??
    document.querySelector<HTMLElement>('[data-preview-container]')
  const box = container?.getBoundingClientRect()
  if (!container || !box || box.width < 1 || box.height < 1) return false
  context.reset()
  const { backgroundColor } = getComputedStyle(container)
  if (!isPlain(backgroundColor)) {
    context.fillStyle = backgroundColor
    context.fillRect(0, 0, context.canvas.width, context.canvas.height)
  }
  const isAwaited = (one: Element) => one.checkVisibility({ opacityProperty: true, visibilityProperty: true })
  return (
    paintIn(container, context, 0) > 0 ||
    !Array.from(container.querySelectorAll('video, img')).some(isAwaited)
  )
}
