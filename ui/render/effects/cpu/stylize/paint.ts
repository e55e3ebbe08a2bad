/*
 * Draws recorded brush, eraser and clone strokes over a picture. The strokes are parsed, narrowed
 * down to those seen on the current frame and painted in order on a clear layer, which is then
 * blended into the picture in place. Layers that do not depend on the picture are kept for later
 * frames.
 */
import { Lru } from '@/common/basics'
import type { PaintStroke } from '@/common/project'
import { canvasOf, type EffectCanvas, emptyCanvas, pixelsOf } from '../../canvas'
import type { EffectFrame, Pixels } from '../../types'

export function isPaintedAt({ durationType, frame, frameRange }: PaintStroke, at: number): boolean {
  if (durationType === 'single') return frame === at
  if (durationType === 'range') return !!frameRange && at >= frameRange[0] && at <= frameRange[1]
  return durationType === 'all'
}

/** One stroke alone, in its colour or as the picture that it copies. */
function strokeAlone(stroke: PaintStroke, image: Pixels, picture: () => EffectCanvas): OffscreenCanvas {
  const { width, height } = image
  const { points, brush, tool, cloneSource } = stroke
  const context = emptyCanvas(width, height)
  const size = Math.max(1, (brush.size / 100) * width)
  // The blur widens the stroke, so the line is drawn thinner by as much. A brush of 20 pixels at
  // hardness 80 gets a softness of 2: a line of 18 with a blur of 1.
  const softness = (size / 2) * (1 - brush.hardness / 100)
  if (softness > 0.3) context.filter = `blur(${(softness / 2).toFixed(2)}px)`
  context.lineCap = context.lineJoin = 'round'
  context.lineWidth = Math.max(1, size - softness)
  // For the eraser and the clone tool only the coverage counts, so any opaque colour would do.
  context.strokeStyle = tool === 'brush' ? brush.color : '#000'
  context.beginPath()
  // On an empty path the first lineTo only sets the starting point.
  for (const { x, y } of points) context.lineTo((x / 100) * width, (y / 100) * height)
  context.stroke()
  if (tool === 'clone' && cloneSource) {
    // The filter has to go first, or the copied picture would be blurred too. After that,
    // source-in keeps the picture only where the stroke lies.
    context.filter = 'none'
    context.globalCompositeOperation = 'source-in'
    const [x, y] = [(cloneSource.x / 100) * width, (cloneSource.y / 100) * height]
    context.drawImage(picture().canvas, -x, -y)
  }
  return context.canvas
}

function paintedLayer(strokes: readonly PaintStroke[], image: Pixels): Pixels {
  const layer = emptyCanvas(image.width, image.height)
  let source: EffectCanvas | undefined
  // Made when the first clone stroke asks for it, then shared by the others.
  const picture = () => (source ??= canvasOf(image))
  for (const stroke of strokes) {
    const { opacity, flow = 100 } = stroke.brush
    layer.globalAlpha = (opacity / 100) * (flow / 100)
    // The eraser takes paint away, never the picture.
    layer.globalCompositeOperation = stroke.tool === 'eraser' ? 'destination-out' : 'source-over'
    layer.drawImage(strokeAlone(stroke, image, picture), 0, 0)
  }
  return pixelsOf(layer)
}

/** Paint that doesn't change from picture to picture. */
const layers = new Lru<Pixels>(4)

function layerOf(strokes: readonly PaintStroke[], image: Pixels): Pixels {
  // A clone stroke holds pixels of this very picture, so its layer cannot serve another frame.
  // Other layers follow from size and strokes alone, which make up the key.
  if (strokes.some(({ tool }) => tool === 'clone')) return paintedLayer(strokes, image)
  const key = `${image.width}x${image.height} ${JSON.stringify(strokes)}`
  return layers.get(key, () => paintedLayer(strokes, image))
}

/** What somebody painted on a clip's picture. */
export function applyPaintStrokes(
  image: Pixels,
  params: { strokes: string },
  frame: Pick<EffectFrame, 'clipSourceTime' | 'fps'>,
): Pixels {
  const all = JSON.parse(params.strokes) as PaintStroke[]
  const changes = all.some(({ durationType }) => durationType !== 'all')
  const at = changes ? Math.round(frame.clipSourceTime * frame.fps) : 0
  // A single point makes no line, so such strokes are dropped.
  const strokes = all.filter((stroke) => stroke.points.length > 1 && isPaintedAt(stroke, at))
  if (!strokes.length) return image
  // Only read from this: the layer may be the one kept for the next frames.
  const { data: paint } = layerOf(strokes, image)
  const { data } = image
  for (let i = 0; i < data.length; i += 4) {
    const above = paint[i + 3]! / 255
    if (!above) continue
    const below = (data[i + 3]! / 255) * (1 - above)
    const alpha = above + below
    for (let k = i; k < i + 3; k++) data[k] = (paint[k]! * above + data[k]! * below) / alpha
    data[i + 3] = alpha * 255
  }
  return image
}
