import { makeGraphicId } from '@/common/graphics'
import { listedMedia, type MediaItem } from '@/common/project'
import { oneNamed } from '../tools/input'
import { addExtras, beginLayer, numberOf, type Request, textOf } from './layerParts'
import type { GraphicEditRunner } from './runner'

/** Places a picture of the project; x, y, w and h are its box. */
export function addImageLayer(runner: GraphicEditRunner, request: Request, media: readonly MediaItem[]) {
  const name = textOf(request, 'image', 'src', 'url')
  if (!name) throw new Error('image: the picture is missing ("image")')
  // What the project does not have would be an invisible layer.
  const pictures = listedMedia(media).filter(({ type, url }) => type === 'image' && url)
  const { id = name.replace(/^.*[\\/]/, '') } = pictures.find(({ url }) => url === name) ?? {}
  const picture = oneNamed(pictures, id, 'picture')
  const layerId = makeGraphicId('layer')
  const { width, height } = runner.comp
  const [givenW, givenH] = [numberOf(request, 'w', 'width'), numberOf(request, 'h', 'height')]
  // With one side alone it keeps its shape.
  const shape = picture.width && picture.height ? picture.width / picture.height : undefined
  const w = givenW ?? (givenH && shape ? givenH * shape : width)
  const h = givenH ?? (givenW && shape ? givenW / shape : height)
  const x = numberOf(request, 'x') ?? (width - w) / 2
  const y = numberOf(request, 'y') ?? (height - h) / 2
  runner.run('layer.new.solid', {
    layerId,
    color: '#808080',
    image: picture.url,
    radius: Math.max(0, numberOf(request, 'roundness', 'radius', 'cornerRadius') ?? 0),
    size: [w, h],
    name: textOf(request, 'name') ?? 'Bild',
    position: [x + w / 2, y + h / 2],
  })
  beginLayer(runner, layerId, request)
  addExtras(runner, layerId, request, 'image')
  return layerId
}
