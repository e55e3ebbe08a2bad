import {
  type AskJson,
  buildWorldContext,
  defaultFetchBytes,
  type FetchBytes,
  type Finding,
  type StoryFacts,
  searchWeb,
} from '@/making/lookup'
import { askWorldJson, createQwenTransport, stoppable, unlessStopped } from '@/making/model'

interface Researched extends Partial<Pick<StoryFacts, 'events' | 'who'>> {
  prompt?: string
  findings?: readonly Partial<Finding>[]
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

interface ResearchOptions {
  askJson?: AskJson | null
  fetchBytes?: FetchBytes | null
  build?: typeof buildWorldContext
  search?: typeof searchWeb
  now?: Date
  signal?: AbortSignal
}

/** Looks up what a request is about. Whatever fails makes the answer shorter; only a cancel raises. */
export async function researchPrompt(
  request: string,
  {
    askJson = null,
    fetchBytes = null,
    build = buildWorldContext,
    search = searchWeb,
    now = new Date(),
    signal,
  }: ResearchOptions = {},
): Promise<string> {
  const prompt = request.trim()
  if (!prompt) return ''
  const optional = <Value>(work: Promise<Value>, what: string): Promise<Value | null> =>
    work.catch(unlessStopped(null, `[proResearch] ${what} failed:`, signal))
  const story = { text: `A video is to be made from this request: ${prompt}` }
  const context =
    askJson && (await optional(build({ story, askJson, fetchBytes, now, signal }), 'research by topic'))
  let findings: readonly Finding[] = context?.findings ?? []
  if (findings.length === 0 && fetchBytes) {
    signal?.throwIfAborted()
    const results = await optional(search(prompt, { fetchBytes }), 'web search')
    findings = (results ?? [])
      .filter(({ snippet }) => snippet)
      .map(({ title, snippet, url }) => ({ about: '', source: 'web', url, text: `${title}: ${snippet}` }))
  }
  signal?.throwIfAborted()
  const { events, who } = context ?? {}
  return researchBlock({ prompt, findings, events, who, today: now.toISOString().slice(0, 10) })
}

/** The local language model and the web, as far as they can be had. */
export function realResearchDeps(signal?: AbortSignal): Pick<ResearchOptions, 'askJson' | 'fetchBytes'> {
  const fetchBytes = defaultFetchBytes()
  try {
    const transport = stoppable(createQwenTransport(), signal)
    return {
      askJson: ({ system, user }) => askWorldJson({ transport, system, user }),
      fetchBytes,
    }
  } catch {
    return { askJson: null, fetchBytes }
  }
}
