export { FONT_CATEGORIES, type FontPickerCategory } from './categories'
export { Emoji } from './Emoji'
export { emojiSvgUrl } from './emoji'
export { fontFamilyStack, primaryFontFamily, scriptFamiliesFor } from './families'
export { FONT_LIBRARY, type FontLibraryEntry, searchFonts } from './library'
export { ensureBundledFontFaces, ensureFontsReady, googleFontsUrl } from './loading'
export { BUNDLED_FONT_WEIGHTS } from './shipped'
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
