export { FONT_CATEGORIES, type FontPickerCategory } from './categories'
export * from './families'
export { FONT_LIBRARY, type FontLibraryEntry, libraryEntry, searchFonts } from './library'
export { BUNDLED_FONT_WEIGHTS, bundledWeightsOf, nearestFontWeight } from './shipped'
