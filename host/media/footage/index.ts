export { hasItsEnd, missingFrom } from './missingEnd'
export {
  colourLabels,
  copyEncoder,
  copyExtension,
  decoderArgs,
  isConverted,
  photographed,
  screenPictures,
  wholePictures,
} from './picture'
export { pictureOf } from './probed'
export { type Reading, readFrom } from './readFrom'
export { readTraits, traitsOf } from './traits'
