import { jsonOrNull } from '@/common/basics'
import type { ExpressionLayer } from '@/ui/render/expressions'

/** Code keeps other clips by their ids, since titles change, and is read and written with their titles. */
export const naming = (by: 'id' | 'title', code: string, layers: readonly ExpressionLayer[] = []) =>
  code.replace(/(?<=\bthisComp\.layer\()("(?:[^"\\]|\\.)*"|'[^'\\]*')(?=\))/g, (name) => {
    const text = jsonOrNull<string>(name) ?? name.slice(1, -1)
    const called = layers.find(({ id, title }) => id === text || title === text)
    const isOnlyOne = called?.title && layers.filter(({ title }) => title === called.title).length === 1
    return isOnlyOne ? JSON.stringify(called[by]) : name
  })
