export {
  colourLabels,
  copyEncoder,
  copyExtension,
  decoderArgs,
  isConverted,
  screenPictures,
  wholePictures,
} from './picture'
export { readTraits, traitsOf } from './traits'
