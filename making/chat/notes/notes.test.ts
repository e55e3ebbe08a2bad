import { expect, test } from 'vitest'
import type { ChatMessage } from '@/making/chat/messages'
import { type Reading, readingIn } from '@/making/chat/reading'
import type { ChatRunRecord } from '@/making/chat/records'
import { attachedVideos, lastRequest } from './attached'
import { chatHistoryNote } from './history'
import { footageNote, offerNote, proRunNote, runRecordNote } from './runs'
import { clipPlanText } from './text'

const record = (fields: Partial<ChatRunRecord>) =>
  ({ mode: 'auto', status: 'done', prompt: 'Wale im Eis', summary: null, ...fields }) as ChatRunRecord

test.each<[string, Partial<ChatRunRecord>, string | null]>([
  ['running', { status: 'running' }, null],
  ['standard', { mode: 'standard' }, null],
  [
    'auto',
    { summary: { appliedCount: 7, title: 'Wale', clipCount: 6, durationSeconds: 29.7 } },
    'Previous run in this chat: Auto-Modus finished — it generated a video from the brief „Wale im Eis“ and applied 7 actions to the OPEN timeline (title „Wale“) — 6 clips, 30 s. The user',
  ],
  [
    'longer auto',
    {
      summary: { appliedCount: 7 },
      prompt: `${'Wale im Eis. '.repeat(20)}Am Ende kommt ein Schiff.`,
    },
    'Am Ende kommt ein Schiff.“ and applied 7 actions',
  ],
  [
    'stopped',
    { status: 'stopped', prompt: `${'Wale im Eis. '.repeat(20)}Am Ende kommt ein Schiff.` },
    'Am Ende kommt ein Schiff.“. Unless `list_state` shows clips of it, there is no video yet.',
  ],
  [
    'pro without a plan',
    { mode: 'pro', status: 'error', detachedProject: { path: '/p', id: '1', name: 'Reise' } },
    'Pro-Modus failed — it was to build „Reise“ at /p from',
  ],
])('a %s run is told to the next one', (_, fields, text) => {
  const note = runRecordNote(record(fields))
  if (text === null) expect(note).toBeNull()
  else expect(note).toContain(text)
})

test('an editing plan comes with its open lines and ends where a line ends', () => {
  const note = proRunNote({
    plan: 'Schnitt 1',
    droppedLines: [' Musik ', ''],
    appliedCount: 3,
    projectName: 'A',
  })
  expect(note).toContain('built project „A“ (3 actions applied)')
  expect(note).toContain('\n  Musik\nTHE EDITING PLAN')
  expect(proRunNote({ plan: ' ', droppedLines: [] })).toBeNull()
  const lineAt = (place: number) => `${'x'.repeat(place)}\n${'y'.repeat(6500 - place)}`
  expect(clipPlanText(lineAt(5000))).toBe(`${'x'.repeat(5000)}\n… (gekürzt)`)
  expect(clipPlanText(lineAt(2900))).toHaveLength(6000 + '\n… (gekürzt)'.length)
})

test('footage names its chat and its videos', () => {
  const clip = (fileName: string) => ({ fileName, sourcePath: `/${fileName}` })
  const targets = [clip('wal.mp4'), clip('')]
  const note = footageNote({ reference: clip('stil.mp4'), targets })
  expect(note).toContain(
    'in this chat (from a Pro run): target video „wal.mp4“, „Video“, reference video „stil.mp4“.',
  )
  expect(footageNote({ reference: targets[0]!, targets })).not.toContain('reference')
  expect(footageNote({ reference: clip('a'), targets: [] })).toBeNull()
})

const user = (n: number): ChatMessage => ({
  id: `u${n}`,
  role: 'user',
  text: `Nachricht ${n} ${'x'.repeat(180)}`,
})

test('the history keeps the newest that fits, and what plans and tools came to', () => {
  const note = chatHistoryNote(Array.from({ length: 30 }, (_, n) => user(n)))!
  expect(note.length).toBeLessThanOrEqual(1500)
  expect(note).toContain('Nachricht 29')
  expect(note).not.toContain('Nachricht 9 ')
  const others: ChatMessage[] = [
    {
      id: '1',
      role: 'run_step',
      tools: [
        { name: 'split_clip', ok: true },
        { name: 'draw', ok: false },
      ],
    },
    { id: '2', role: 'review_plan', plan: {} as never, decision: null },
    { id: '3', role: 'model', text: 'kaputt', error: true },
    { id: '4', role: 'pro_step', eventName: 'editing_plan', text: 'Der Plan' },
    {
      id: '5',
      role: 'pro_warning',
      title: '2 Zeilen ohne Wirkung',
      message: 'Ohne Wirkung:\n  Musik leiser\nEnde',
    },
    { id: '6', role: 'pro_video', localProject: { path: '/p', name: 'Reise' }, appliedCount: 4 },
  ]
  expect(chatHistoryNote(others)!.split('\n').slice(0, 7)).toEqual([
    'Earlier in this chat (oldest first):',
    '- tool split_clip: ok',
    '- tool draw: failed',
    '- plan: pending',
    '- pro: video rendered into project „Reise“',
    expect.stringContaining('built project „Reise“ at /p (4 actions applied)'),
    expect.stringContaining('could NOT apply'),
  ])
})

test.each<[string, string[], (Reading | null)?]>([
  ['Noch ein Titel', []],
  ['/retry', ['a.mp4']],
  ['weiter', ['a.mp4']],
  ['Versuchs nochmal', ['a.mp4'], readingIn({ want: 'continue' })],
])('behind “%s” the request works with %j', (text, names, reading) => {
  const attachments = [{ slot: 'target', fileName: 'a.mp4', sourcePath: '/v/a.mp4' }]
  const messages = [
    { id: '1', role: 'user', text: 'Schneide das', attachments },
    { id: '2', role: 'user', text, attachments: [], reading },
  ] as ChatMessage[]
  expect(attachedVideos(messages).map(({ fileName }) => fileName)).toEqual(names)
  expect(lastRequest(messages)!.text).toBe(names.length > 0 ? 'Schneide das' : text)
})

test('the assistant knows what waits for the user’s yes, as long as it does', () => {
  const estimate = { sceneCount: 3, shotCount: 8, outputSeconds: 30, engineName: 'Kling', costUsd: 3.2 }
  const offer = (decision: string | null) =>
    offerNote([{ id: 'g', role: 'auto_gate', estimate, decision } as ChatMessage])
  expect(offer(null)).toContain('3 scenes, 8 clips, 30 s, made by Kling, about $3.20 once')
  expect(offer('approved')).toBeNull()
})
