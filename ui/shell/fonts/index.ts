export { Emoji } from './Emoji'
export { emojiSvgUrl } from './emoji'
export { ensureBundledFontFaces, ensureFontsReady, googleFontsUrl } from './loading'
export { collectTimelineFonts } from './timelineFonts'
export { useFontLoader } from './useFontLoader'
export { useMissingFont } from './useMissingFont'
export {
  ascending,
  namedWeights,
  nearestFontWeight,
  snapFontWeight,
  snapFontWeights,
  weightsOfFont,
} from './weights'
