import { modelLayer } from '../space/modelLayer'
import { captionKind } from './captions'
import { graphicLayer } from './graphic'
import { MEDIA_LAYERS } from './MediaLayers'
import { precompLayer } from './precomp'
import { shapeLayer } from './shape'
import { stickerLayer } from './sticker'
import { textLayer } from './text/textLayer'
import type { LayerKind } from './types'

/** Asked in this order. */
export const LAYER_KINDS: readonly LayerKind[] = [
  captionKind,
  MEDIA_LAYERS.video,
  stickerLayer,
  shapeLayer,
  textLayer,
  MEDIA_LAYERS.freeze,
  MEDIA_LAYERS.animation,
  MEDIA_LAYERS.image,
  precompLayer,
  modelLayer,
  graphicLayer,
  MEDIA_LAYERS.solid,
]
