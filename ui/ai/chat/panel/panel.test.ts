/*
 * Tests the pure helpers behind the chat panel: commands, links, question cards, error texts, the
 * sidebar and the service status. No component is rendered; the cases call the functions directly
 * and compare lists or German sentences. Several expectations fix an order or a precedence between
 * rules, so a change to a pattern table or a fallback shows up here first.
 */
import { describe, expect, test, vi } from 'vitest'
import type { ChatListEntry } from '@/making/chat/storage'
import { answerLabel, answersOf, firstChoices } from './cards/questions'
import { linksIn, progressText } from './composer/links'
import { matchingCommands } from './composer/useCommands'
import { linksPending } from './composer/useDeferredSend'
import { errorHint, errorStepLabel, errorText, isToldIn } from './messages/errors'
import { chatsMatching } from './sidebar/ChatsSidebar'
import { relativeChatTime } from './sidebar/relativeChatTime'
import { backendErrorFields, formatErrorReport, statusMeta } from './welcome/status'

// Vitest hoists this above the imports, so the modules under test get the empty toast object
// instead of the real module.
vi.mock('@/ui/shell/toast', () => ({ globalToast: {} }))

// Blanks around the text and its case don't matter, but the slash does. Once an argument follows
// the command nothing is offered any more.
test.each([
  ['/re', ['retry', 'revert']],
  ['  /RETRY', ['retry']],
  ['/retry jetzt', []],
  ['re', []],
])('%j offers the commands %j', (text, names) => {
  expect(matchingCommands(text).map(({ name }) => name)).toEqual(names)
})

// Months count from 0, so now is noon on 5 November 2025. 90 minutes are told as 2 hours, 30 hours
// back is 06:00 on the day before, and 50 hours back is 3 November, which is far enough for a
// plain date.
test('when a chat was used', () => {
  const now = new Date(2025, 10, 5, 12).getTime()
  const ago = (minutes: number) => relativeChatTime(now - minutes * 60_000, now)
  expect([0, 59, 90, 30 * 60, 50 * 60].map(ago)).toEqual([
    'gerade eben',
    'vor 59 Min.',
    'vor 2 Std.',
    'gestern',
    '03.11.25',
  ])
  // A chat without a time gets an empty string instead of a made-up age.
  expect(relativeChatTime(undefined)).toBe('')
})

// The second chat has no preview, which the search must bear. A search of mere blanks counts as no
// search and keeps the whole list in its order.
test('chats are found by name and by what was asked last', () => {
  const chats = [
    { id: 'a', title: 'Wale', preview: 'Titel in Gelb' },
    { id: 'b', title: 'Kaffee' },
  ] as ChatListEntry[]
  const found = (search: string) => chatsMatching(chats, search).map(({ id }) => id)
  expect([found(' gelb'), found('KAFFEE'), found(' '), found('x')]).toEqual([['a'], ['b'], ['a', 'b'], []])
})

describe('what services said', () => {
  test('only what is there is listed, a status of 0 too', () => {
    // A status of 0 has to survive, so the fields are chosen by presence and not by truthiness.
    // The nested raw object contributes a field of its own, after the outer ones.
    const fields = backendErrorFields({
      ok: false,
      raw: { address: 'http://a', status: 0, lastBody: 'nein', raw: { llm: 1 } },
    })
    expect(fields.map(({ key }) => key)).toEqual(['url', 'status', 'body', 'zqProbe'])
    expect(formatErrorReport('DUZ', null, fields.slice(0, 1))).toBe(
      'DUZ\nVollständige Meldung: (keine)\nURL: http://a',
    )
  })

  // A known failure is told even while loading, and an empty report shows dots until something is
  // known. Without a report after loading both services count as offline. A service that isn't set
  // up is not counted as offline, and a real failure beside it takes precedence: the fourth case
  // says 1, not 2.
  test.each([
    [{ duz: { ok: false } }, true, '1 offline'],
    [{}, true, '…'],
    [{ duz: { ok: false, code: 'unconfigured' }, mgw: { ok: true } }, false, 'nicht eingerichtet'],
    [{ duz: { ok: false, code: 'unconfigured' }, mgw: { ok: false, code: 'http' } }, false, '1 offline'],
    [null, false, '2 offline'],
    [{ duz: { ok: true }, mgw: { ok: true } }, false, 'OK'],
  ])('%j, loading %s: %s', (report, isLoading, text) => {
    expect(statusMeta(report, isLoading).text).toBe(text)
  })
})

// The first question starts with its suggestion, the second has neither options nor a suggestion
// and gives an empty answer.
test('answers to the gateway: own words, else the choice, else the suggestion', () => {
  const questions = [
    {
      id: 'a',
      question: '?',
      options: [
        { id: '1', label: 'Eins' },
        { id: '2', label: 'Zwei' },
      ],
      suggested: '2',
    },
    { id: 'b', question: '?', options: [] },
  ]
  const first = firstChoices(questions)
  expect(answersOf(questions, first)).toEqual({ a: '2', b: '' })
  // Own words override the choice that is already made, and the blanks around them are gone by the
  // time the label is shown.
  const answers = answersOf(questions, { ...first, own: { a: ' drei ' } })
  expect(answerLabel(questions[0]!, { answers, auto: false })).toBe('drei')
  // An answer that is the id of an option is shown by its label; other words stand for themselves.
  expect(answerLabel(questions[0]!, { answers: { a: '1' }, auto: false })).toBe('Eins')
  // The empty answer of the second question is shown as automatic because the auto flag is set.
  expect(answerLabel(questions[1]!, { answers, auto: true })).toBe('automatisch')
})

// Links come one per line, with blank lines skipped and blanks trimmed, and a percentage is
// rounded to a whole number.
test('links', () => {
  expect(linksIn(' https://a\n\nhttps://b ')).toEqual(['https://a', 'https://b'])
  expect(progressText({ phase: 'download', percent: 41.6 })).toBe('Lädt 42 %')
  const [target, reference] = [{ id: 1, slot: 'target' } as const, { id: 2, slot: 'reference' } as const]
  // With a count of 1 a lone target still leaves something pending, while a reference beside the
  // target settles it.
  const pending = [[target], [reference, target]].map((videos) => linksPending(videos, 1))
  expect(pending).toEqual([true, false])
})

// The 401 comes from the status field alone here; the message holds no number, so the hint depends
// on the field being put in front of the text.
test('errors of a run', () => {
  expect([errorStepLabel('plan_into_project'), errorStepLabel()]).toEqual(['plan into project', 'unknown'])
  expect(errorHint({ id: 'a', role: 'pro_error', message: 'nope', upstream_status: 401 })).toContain(
    'API-Schlüssel',
  )
})

// The second case guards against false alarms: Network stands within a quoted name, and 500 and
// 960 are a count and a size. The last one must reach the hint for the gateway and not the general
// one for keys.
test.each([
  ['nope', null],
  ['Die Datei „GOPR 0429 Network.mp4“ hat nur 500 Bilder (540 × 960).', null],
  ['Runway error 503', 'selbst ein Problem'],
  ['Der Film wurde nicht gespeichert: Der Datenträger ist voll.', 'Schaffe Platz'],
  ['Das Gateway hat die Anfrage abgelehnt (429).', 'nimmt gerade nichts mehr an'],
  [
    'pro/edit returned 401: {"detail":"Invalid key"}',
    'Schlüssel des Gateways in den Einstellungen unter „KI“',
  ],
])('what helps against %s is only told where it does', (message, hint) => {
  const found = errorHint({ id: 'a', role: 'pro_error', message })
  if (hint) expect(found).toContain(hint)
  else expect(found).toBeNull()
})

// The first case passes two stages: the refusal becomes "429: Too many requests" in brackets, then
// inWords replaces it. HTML is dropped and leaves the bare status. For the planner's answer
// inWords leaves out the whole bracket.
test.each([
  [
    'pro/edit returned 429: {"detail":"Too many requests."}',
    'Das Gateway hat die Anfrage abgelehnt (Der Server bekommt zu viele Anfragen).',
  ],
  ['pro/edit returned 500: <html><body>oops</body></html>', 'Das Gateway hat die Anfrage abgelehnt (500).'],
  ['pro/edit returned 500: The planner has no answer', 'Das Gateway hat die Anfrage abgelehnt.'],
  [
    'Network error during pro/edit: socket hang up',
    'Das Gateway war mitten im Lauf nicht mehr da: Der Server ist nicht erreichbar.',
  ],
  ['Die Analyse ist fehlgeschlagen.', 'Die Analyse ist fehlgeschlagen.'],
])('%s is told as: %s', (message, told) => {
  // Keeps warnings that arise on the way out of the test output.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(errorText(message)).toBe(told)
})

// The last two cases must not count: one is restored, and the other is itself a user message, so
// the search begins after it.
test.each([
  ['an answer', { role: 'model', text: 'Das hat nicht geklappt: Kein Modell. Noch einmal?' }, true],
  ['a notice', { role: 'system', content: 'Agent-Fehler: Kein Modell.' }, true],
  ['the card of a film', { role: 'pro_error', message: 'Das Skript fehlt: Kein Modell.' }, true],
  ['the card of an earlier session', { role: 'pro_error', message: 'Kein Modell.', restored: true }, false],
  ['another request', { role: 'user', text: 'Kein Modell.' }, false],
])('what is missing counts as told by %s', (_, message, isTold) => {
  // A summary closes the list, so the sentence has to be found before the last message, and a
  // message without words must do no harm.
  const end = { role: 'run_summary' }
  expect(isToldIn([{ role: 'user', text: 'Wale' }, message, end] as never, 'Kein Modell.')).toBe(isTold)
})
