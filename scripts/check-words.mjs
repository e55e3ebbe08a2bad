import { parseAst } from 'vite'
import { WORDS } from './words.mjs'

/** `count > 3`, `isOne`; whether there is any says nothing of one. */
const COMPARES = /[<>=] ?[1-9]|\b(isO|o)ne\b/

const withoutCode = (source) => source.replace(/\$?\{[^{}]*\}/g, '{}').replace(/\s+/g, ' ')

/** What a node says to people, with {} for what it takes in; undefined when it says nothing. */
function saidBy(node) {
  if (node.type === 'Literal') return typeof node.value === 'string' ? node.value : undefined
  if (node.type === 'TemplateLiteral') return node.quasis.map(({ value }) => value.cooked).join('{}')
  if (node.type !== 'JSXElement' && node.type !== 'JSXFragment') return undefined
  const parts = node.children.map((child) =>
    child.type === 'JSXText' ? child.value : child.type === 'JSXExpressionContainer' ? '{}' : '\n',
  )
  return parts.join('').replace(/\s+/g, ' ').trim()
}

/** Calls `visit` for each text with the node it stands in, and whether a number decides that it is said. */
function eachText(node, source, visit, isCompared = false) {
  if (Array.isArray(node)) for (const one of node) eachText(one, source, visit, isCompared)
  if (!node?.type) return
  const text = saidBy(node)
  if (text) visit(text, node, isCompared)
  const condition = node.test ?? (node.type === 'LogicalExpression' ? node.left : undefined)
  const isNow = isCompared || (condition && COMPARES.test(source.slice(condition.start, condition.end)))
  for (const child of Object.values(node))
    if (child && typeof child === 'object') eachText(child, source, visit, isNow)
}

/** Where a file's texts call something by another word than the glossary does. */
export function wordFaults(file, source) {
  const plain = `${source.replace(/\s+/g, ' ')} ${withoutCode(source)}`
  const suspects = WORDS.filter(({ not }) => not.test(plain))
  if (suspects.length === 0) return []
  let code
  try {
    code = parseAst(source, { lang: file.endsWith('x') ? 'tsx' : 'ts' })
  } catch {
    return [] // The compiler says what is wrong with it.
  }
  const faults = []
  eachText(code, source, (text, { start }, isCompared) => {
    for (const { say, not, kept, unlessCompared } of suspects) {
      if (!not.test(text) || (unlessCompared && isCompared) || kept.some((one) => text.startsWith(one)))
        continue
      const line = source.slice(0, start).split('\n').length
      faults.push(`${file}:${line}: say ${say} in "${text.slice(0, 80)}" (scripts/words.mjs)`)
    }
  })
  return faults
}
