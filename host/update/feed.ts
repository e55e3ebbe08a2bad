/*
 * Reads a release feed and decides whether one version comes after another. The feed is YAML, but
 * just the shapes needed here are understood, line by line: keys at the left margin and the list
 * of records under files. From these readFeed builds a release with the first .zip listed, and
 * throws when the version or the archive is missing.
 */
import { readText, send } from '@/host/ground/http'

export interface Release {
  version: string
  /** Of the archive. */
  url: string
  /** In base64. */
  sha512: string
}

const SILENCE_MS = 30_000
const unquoted = (text: string) => text.trim().replace(/^(['"])(.*)\1$/, '$2')

/**
 * The key must start its line, so an indented one is passed over.
 */
export const yamlValue = (text: string, key: string): string | undefined => {
  const line = text.split(/\r?\n/).find((candidate) => candidate.startsWith(`${key}:`))
  return line === undefined ? undefined : unquoted(line.slice(key.length + 1))
}

function filesOf(text: string): Record<string, string>[] {
  // The list runs on while lines begin with a space, a tab or a dash; a key at the margin, such as
  // path, ends it.
  const [, list = ''] = /^files:[ \t]*\r?\n((?:(?:[ \t]+|-).*\r?\n?)*)/m.exec(text) ?? []
  const records: Record<string, string>[] = []
  for (const line of list.split(/\r?\n/)) {
    const [, dash, key, value] = /^\s*(-\s+)?(\w+):\s*(.*)$/.exec(line) ?? []
    // A dash opens a record and the keys below join the latest one. Keys before the first dash
    // land in an object that is dropped.
    if (dash) records.push({})
    if (key) Object.assign(records.at(-1) ?? {}, { [key]: unquoted(value ?? '') })
  }
  return records
}

/** A version as its numbers, and what stands behind them; null for anything else. */
function parts(version: string) {
  const match = /^v?(\d+)\.(\d+)\.(\d+)(?:-([\w.-]+))?(?:\+[\w.-]+)?$/.exec(version)
  return match && { numbers: match.slice(1, 4).map(Number), before: match[4]?.split('.') }
}

/**
 * Below zero when a ranks lower. NaN stands for a mark that is not a number: numbers rank below
 * words and compare by value, so 10 comes after 2, while words compare as text.
 */
const compareMarks = (a: string, b: string) => {
  const [x, y] = [a, b].map((mark) => (/^\d+$/.test(mark) ? Number(mark) : Number.NaN))
  if (Number.isNaN(x!) !== Number.isNaN(y!)) return Number.isNaN(x!) ? 1 : -1
  return Number.isNaN(x!) ? (a < b ? -1 : a > b ? 1 : 0) : x! - y!
}

export function isNewer(version: string, than: string): boolean {
  const [a, b] = [parts(version), parts(than)]
  if (!a || !b) return false
  // The first difference decides: 1.10.0 and 1.9.9 differ at index 1, and 10 is more than 9.
  const place = a.numbers.findIndex((number, index) => number !== b.numbers[index])
  if (place >= 0) return a.numbers[place]! > b.numbers[place]!
  // With equal numbers, a finished version beats its previews: 1.0.0 is newer than 1.0.0-beta.2,
  // and not the other way round.
  if (!a.before || !b.before) return !a.before && Boolean(b.before)
  for (const [index, mark] of a.before.entries()) {
    const other = b.before[index]
    // When the shared marks are equal, the longer row wins: beta.1 comes after beta.
    if (other === undefined) return true
    const order = compareMarks(mark, other)
    if (order !== 0) return order > 0
  }
  return false
}

/** What a feed names is installed, so nobody on the way may write it. */
function permitFeed({ protocol, hostname }: URL) {
  if (protocol !== 'https:' && !/^(localhost|127(\.\d+){3}|\[::1\])$/.test(hostname))
    throw new Error('the feed is read over https: only')
}

export async function readFeed(feedUrl: string, file: string): Promise<Release> {
  const answer = await send({
    url: `${feedUrl}/${file}`,
    headers: { 'Cache-Control': 'no-cache', Pragma: 'no-cache' },
    silence: SILENCE_MS,
    permit: permitFeed,
  })
  const text = await readText(answer)
  if (!answer.isOk) throw new Error(`feed answered ${answer.status}`)
  const version = yamlValue(text, 'version') ?? ''
  // It also names a folder.
  if (!parts(version)) throw new Error('the feed names no version')
  const archive = filesOf(text).find(({ url }) => url?.endsWith('.zip'))
  if (!archive) throw new Error('the feed names no .zip')
  // The archive's url is taken as a name beside the feed.
  return { version, url: `${feedUrl}/${archive.url}`, sha512: archive.sha512 ?? '' }
}
