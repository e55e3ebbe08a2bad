import type { Finding, StoryFacts } from '@/making/lookup'

interface Researched {
  prompt?: string
  findings?: readonly Partial<Finding>[]
  events?: StoryFacts['events']
  who?: StoryFacts['who']
  today?: string
}

const joined = (parts: readonly (string | undefined)[], by: string) => parts.filter(Boolean).join(by)

function findingLine({ about, text, source, url }: Partial<Finding>): string {
  const from = joined([source, url], ', ')
  return `- ${joined([about, text], ': ')}${from && ` (${from})`}`
}

/** What was found out about a request, a fact a line; empty when that is nothing. */
export function researchBlock({
  prompt = '',
  findings = [],
  events = [],
  who = [],
  today = '',
}: Researched): string {
  const isFirst = ({ text }: Partial<Finding>, at: number) =>
    Boolean(text) && findings.findIndex((other) => other.text === text) === at
  const facts = [
    ...who
      .filter(({ realPerson, facts }) => realPerson || facts)
      .map(
        ({ character, realPerson, facts }) =>
          `- ${joined([joined([character, realPerson], ' = '), facts], ': ')}`,
      ),
    ...events.filter(({ name, now }) => name && now).map(({ name, now }) => `- ${name} — now: ${now}`),
    ...findings.filter(isFirst).map(findingLine),
  ]
  if (facts.length === 0) return ''
  const head = `RESEARCH (${joined(['facts looked up for this request', today], ', ')}):`
  return [head, ...(prompt.trim() ? [`Request: ${prompt.trim()}`] : []), ...facts].join('\n')
}
