import { filePathOf, PICTURE_STATE, toLocalMediaUrl, withSlashes } from './address'

/** A record with texts changed, at any depth; `name` is that of the field. What nothing changes in stays the same. */
export function withTexts<Saved>(saved: Saved, change: (text: string, name: string) => string): Saved {
  const walk = (value: unknown, name: string): unknown => {
    if (typeof value === 'string') return change(value, name)
    if (typeof value !== 'object' || value === null) return value
    const old = Object.entries(value)
    const inner = old.map(([key, entry]): [string, unknown] => [key, walk(entry, key)])
    if (inner.every(([, entry], index) => entry === old[index]![1])) return value
    return Array.isArray(value) ? inner.map(([, entry]) => entry) : Object.fromEntries(inner)
  }
  return walk(saved, '') as Saved
}

/**
 * A record that names files of a folder, once that lies elsewhere: absolute paths end when a project is moved, restored
 * or copied. What names none of them stays the same.
 */
export function inNewPlace<Saved>(saved: Saved, formerFolder: string, folder: string): Saved {
  const [from, to] = [withSlashes(formerFolder), withSlashes(folder)]
  if (from === to) return saved
  return withTexts(saved, (text) => {
    const file = withSlashes(filePathOf(text))
    if (file !== from && !file.startsWith(`${from}/`)) return text
    const path = to + file.slice(from.length)
    if (text.startsWith('local-media:')) return toLocalMediaUrl(path) + (PICTURE_STATE.exec(text)?.[0] ?? '')
    return folder === to ? path : path.replaceAll('/', '\\')
  })
}
