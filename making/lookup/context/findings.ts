/*
 * Looks up the people, the series and the topics that a story refers to and answers with one list
 * of short quotations. Two inner helpers push into that shared list, and as each lookup is awaited
 * before the next one starts, the findings keep the order people, series, topics. A cancel raises
 * between lookups and drops what was gathered so far.
 */
import type { FetchBytes } from '../fetch'
import { namesMatch } from '../names'
import { searchWeb } from '../searchWeb'
import { searchWikipedia, wikipediaArticle } from '../wikipedia'
import type { Finding, Identification } from './records'

export async function findFacts(
  { people, source, topics }: Identification,
  { fetchBytes, year, signal }: { fetchBytes: FetchBytes; year: number; signal?: AbortSignal },
): Promise<Finding[]> {
  const findings: Finding[] = []

  async function article(about: string, query: string) {
    signal?.throwIfAborted()
    // A failed request counts as no page, so the other lookups still run.
    const page = await searchWikipedia(query, { fetchBytes, sentences: 4 }).catch(() => null)
    // A search always finds something: for a trainer, the village that is called nearly so.
    if (!page?.description || !namesMatch(query, page.title, { whole: false })) return
    const text = `${page.title}: ${page.description}`
    findings.push({ about, source: 'Wikipedia', url: wikipediaArticle(page.title), text })
  }
  async function web(about: string, query: string) {
    signal?.throwIfAborted()
    for (const { title, url, snippet } of await searchWeb(`${query} ${year}`, { fetchBytes }))
      if (snippet) findings.push({ about, source: 'web', url, text: `${title}: ${snippet}` })
  }

  for (const { character, realPerson } of people)
    if (realPerson) await article(`${character} = ${realPerson}`, realPerson)
  for (const { character, check } of people) if (check) await web(`who is ${character}? (${check})`, check)
  if (source?.title) await article(`the series ${source.title}`, source.title)
  for (const { name, search } of topics) {
    await article(name, name)
    // A model may leave `search` empty, so `||` falls back to the name.
    await web(name, search || name)
  }
  return findings
}
