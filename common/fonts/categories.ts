/** The picker's categories; the first three select by other marks than a font's own category. */
export const FONT_CATEGORIES = [
  { id: 'favorites', name: 'Favoriten' },
  { id: 'all', name: 'Alle' },
  { id: 'subtitle', name: 'Für Untertitel' },
  { id: 'sans-serif', name: 'Sans-Serif' },
  { id: 'serif', name: 'Serif' },
  { id: 'slab', name: 'Slab' },
  { id: 'monospace', name: 'Monospace' },
  { id: 'display', name: 'Display' },
  { id: 'handwriting', name: 'Handschrift' },
  { id: 'script', name: 'Script' },
  { id: 'blackletter', name: 'Fraktur' },
  { id: 'pixel', name: 'Pixel' },
  { id: 'condensed', name: 'Condensed' },
  { id: 'retro', name: 'Retro' },
  { id: 'tech', name: 'Tech' },
  { id: 'horror', name: 'Horror' },
  { id: 'glitch', name: 'Glitch' },
  { id: 'decorative', name: 'Dekorativ' },
  { id: 'stencil', name: 'Schablone' },
  { id: 'barcode', name: 'Barcode' },
  { id: 'comic', name: 'Comic' },
  { id: 'brush', name: 'Pinsel' },
  { id: 'rounded', name: 'Rund' },
] as const

export type FontPickerCategory = (typeof FONT_CATEGORIES)[number]['id']
export type FontCategoryId = Exclude<FontPickerCategory, 'favorites' | 'all' | 'subtitle'>
