import { escapeMarkup } from '@/common/text'

export interface XmlElement {
  name: string
  attributes?: Readonly<Record<string, string | number | null | undefined>>
  /** Elements below it, or its text. */
  content?: readonly XmlElement[] | string
}

/** One element a line; attributes without a value are left out. */
export function xmlText(element: XmlElement, indent = '    ', level = 0, empty = '/>'): string {
  const { name, attributes = {}, content = [] } = element
  const margin = indent.repeat(level)
  const written = Object.entries(attributes)
    .filter(([, value]) => value !== null && value !== undefined && value !== '')
    .map(([key, value]) => ` ${key}="${escapeMarkup(`${value}`)}"`)
    .join('')
  if (typeof content === 'string') return `${margin}<${name}${written}>${escapeMarkup(content)}</${name}>`
  if (content.length === 0) return `${margin}<${name}${written}${empty}`
  const inner = content.map((child) => xmlText(child, indent, level + 1, empty)).join('\n')
  return `${margin}<${name}${written}>\n${inner}\n${margin}</${name}>`
}
