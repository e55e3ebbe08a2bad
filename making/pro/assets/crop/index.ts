/*
 * Sends still images to the picture cropper and any other media to the clip cropper, behind one
 * shared signature.
 */
import type { OutsideDeps } from '../types'
import { cropClip } from './clip'
import { cropPicture } from './picture'

export { faceBoxes } from './faces'
export { talkStill } from './picture'

export const cropToBox: OutsideDeps['cropToBox'] = (media, options) =>
  media.type === 'image' ? cropPicture(media, options) : cropClip(media, options)
