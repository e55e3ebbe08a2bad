/*
 * Builds the font strings that canvases take, and reads the size back out of them.
 */
import { fontFamilyStack } from '@/common/fonts'
import { DEFAULT_TEXT_STYLE } from '../text/fields'
import type { TextStyle } from '../text/style'

/**
 * Quoted, these keywords would name a real family instead of a generic one.
 */
const GENERIC =
  /^(serif|sans-serif|monospace|cursive|fantasy|system-ui|math|emoji|fangsong|ui-(serif|sans-serif|monospace|rounded))$/i

/** Canvases refuse a family like "Baloo 2" without quotes, and then keep the font that was set before. */
function quotedFamilies(families: string): string {
  const names = families.split(',').map((family) => family.trim().replace(/^(["'])(.*)\1$/, '$2'))
  // Inner quotes and backslashes are dropped, since they could end or alter the quoted name.
  return names
    .filter(Boolean)
    .map((name) => (GENERIC.test(name) ? name : `"${name.replace(/["\\]/g, '')}"`))
    .join(', ')
}

type FontStyle = Partial<Pick<TextStyle, 'italic' | 'weight' | 'size' | 'font' | 'content'>>

export const cssFontString = (style: FontStyle, size = style.size): string =>
  `${style.italic ? 'italic ' : ''}${style.weight ?? DEFAULT_TEXT_STYLE.weight} ${size}px ${quotedFamilies(fontFamilyStack(style.font, style.content))}`

/**
 * The number must be followed by px, so in "italic 700 48px" the weight is passed over and 48 is
 * found.
 */
export const fontSizeOf = (font: string): number =>
  Number(/(\d+(?:\.\d+)?)px/.exec(font)?.[1] ?? DEFAULT_TEXT_STYLE.size)
