export { FONT_CATEGORIES, type FontPickerCategory } from './categories'
export {
  type FontWeight,
  fontFamilyStack,
  lettersBeyondLatin,
  primaryFontFamily,
  scriptFamiliesFor,
  snapFontWeight,
} from './families'
export { FONT_LIBRARY, type FontLibraryEntry, libraryEntry, searchFonts } from './library'
export { BUNDLED_FONT_WEIGHTS, bundledWeightsOf, nearestFontWeight } from './shipped'
