/*
 * Runs slash commands against a made-up environment and checks what is said in the chat and which
 * runs start. The helper "type" parses a line, hands it to runSlashCommand and returns both lists;
 * "record" builds the last run. Each case overrides just the environment functions that matter to
 * it, and the last table checks the wording of undo notices without a command.
 */
import { expect, test } from 'vitest'
import { parseSlashCommand } from '@/making/chat/modes'
import type { ChatRunRecord } from '@/making/chat/records'
import { runSlashCommand } from './run'
import { CONTINUE_INSTRUCTION, FILM_UNREADABLE, turnUndoNotice } from './texts'
import type { CommandEnvironment } from './types'

/**
 * By default a finished edit without a conversation; cases change single fields of it.
 */
const record = (fields: Partial<ChatRunRecord>) =>
  ({ mode: 'standard', status: 'done', prompt: 'Titel', conversation: null, ...fields }) as ChatRunRecord

/**
 * All three runners push into one list, so a case recognises the kind of run by its arguments:
 * "instruction" for standard, "resume" for automatic, "attachments" for pro.
 */
async function type(line: string, environment: Partial<CommandEnvironment> = {}) {
  const said: string[] = []
  const started: unknown[] = []
  const start = async (run: unknown) => void started.push(run)
  await runSlashCommand(parseSlashCommand(line)!, {
    chatId: 'c',
    agent: null,
    projectPath: '/p',
    io: { echoUser: (text) => said.push(`> ${text}`), pushNotice: (text) => said.push(text) },
    // With both of these null there is no run to go on from, unless a case overrides them.
    getLastRun: () => null,
    inferRun: () => null,
    runStandard: start,
    runAuto: start,
    runPro: start,
    ...environment,
  })
  return { said, started }
}

// A text or pattern as outcome means a refusal, an object the arguments of the run that starts. A
// stopped run with a conversation gets CONTINUE_INSTRUCTION; without one its prompt is sent again.
// The cast only fits the pattern into the table's type.
test.each<[string, Partial<ChatRunRecord> | null, object | string]>([
  ['/continue', null, 'Kein Lauf in diesem Chat, den ich fortsetzen könnte.'],
  ['/continue', { status: 'running' }, 'Der letzte Lauf läuft noch.'],
  ['/continue', {}, /^Der letzte Lauf ist fertig/ as unknown as string],
  ['/continue', { status: 'stopped' }, { instruction: 'Titel', prompt: 'Titel' }],
  [
    '/continue',
    { status: 'stopped', conversation: [{ role: 'user', content: 'x' }] },
    { instruction: CONTINUE_INSTRUCTION, prompt: 'Titel' },
  ],
  ['/retry', {}, { instruction: 'Titel', conversation: [] }],
  ['/retry', { status: 'running' }, 'Der letzte Lauf läuft noch.'],
  ['/retry', { mode: 'auto', autoRunId: 'a' }, { prompt: 'Titel', resume: null }],
])('%s after %j', async (line, last, outcome) => {
  const { said, started } = await type(line, { getLastRun: () => last && record(last) })
  if (typeof outcome === 'string' || outcome instanceof RegExp) {
    // The last notice is compared, because the echo of the typed command comes before it.
    expect(said.at(-1)).toMatch(outcome)
    expect(started).toEqual([])
  } else expect(started).toEqual([expect.objectContaining(outcome)])
})

test('an automatic video that was interrupted long ago goes on after a question', async () => {
  const manifest = { runId: 'a1', brief: { prompt: 'Wale' } }
  const after = (last: Partial<ChatRunRecord>) =>
    type('/continue', {
      getLastRun: () => record(last),
      findUnfinishedManifest: async () => manifest,
      loadManifest: async () => manifest,
      describeResume: async () => '3 von 5 Clips fertig',
    })
  // The last run is a finished edit that knows of no film, so the unfinished film found in the
  // project is offered, with needsYes set.
  expect((await after({})).started).toEqual([{ prompt: 'Wale', resume: manifest, needsYes: true }])
  const pendingAuto = { autoRunId: 'a1', prompt: 'Wale', projectPath: '/p' }
  // Something else was done since.
  expect((await after({ pendingAuto })).started).toEqual([
    { prompt: 'Wale', resume: manifest, needsYes: true },
  ])
  // Now the record's own autoRunId names the pending film, so no other work lies between: it goes
  // on without needsYes, announced by what describeResume returns.
  const last = await after({ pendingAuto, autoRunId: 'a1' })
  expect([last.said.at(-1), last.started]).toEqual([
    '3 von 5 Clips fertig …',
    [{ prompt: 'Wale', resume: manifest }],
  ])
  // What was stopped last goes on, and that is no film here.
  for (const status of ['stopped', 'error'] as const)
    expect((await after({ pendingAuto, status })).started).toEqual([
      { instruction: 'Titel', prompt: 'Titel' },
    ])
})

// In the first row nothing was kept of film "b", and the unfinished one has the brief "Wale",
// which doesn't begin with "Titel"; so "b" starts over with resume null. In the second row "b" is
// done, so nothing starts.
test.each([
  ['/continue', 'stopped', null, [{ prompt: 'Titel', resume: null }]],
  ['/retry', 'done', { runId: 'b', phase: 'done' }, []],
] as const)('%s after a film that is %s takes up no other one', async (line, status, kept, runs) => {
  const { started } = await type(line, {
    getLastRun: () => record({ mode: 'auto', autoRunId: 'b', status }),
    loadManifest: async () => kept,
    findUnfinishedManifest: async () => ({ runId: 'old', brief: { prompt: 'Wale' } }),
  })
  expect(started).toEqual(runs)
})

test.each([
  ['goes on as it was', 'script', 'r1'],
  ['is left', 'done', undefined],
] as const)('“weiter” after the changed order of a film was declined: that film %s', async (_, phase, id) => {
  const pendingAuto = { autoRunId: 'r2', prompt: 'Wale\nAuf Englisch', projectPath: '/p' }
  // The declined film r2 is done, so the search falls to what is unfinished. With r1 in phase
  // "script" that is r1, started with its own prompt "Wale" and needsYes; with r1 done too,
  // nothing is left to start.
  const films = [
    { runId: 'r1', phase, brief: { prompt: 'Wale' } },
    { runId: 'r2', phase: 'done', brief: { prompt: pendingAuto.prompt } },
  ]
  const { started } = await type('/continue', {
    getLastRun: () => record({ autoRunId: 'r2', pendingAuto }),
    loadManifest: async (_path, runId) => films.find((film) => film.runId === runId)!,
    findUnfinishedManifest: async () => films.find((film) => film.phase !== 'done') ?? null,
  })
  expect(started).toEqual(id ? [{ prompt: 'Wale', resume: films[0], needsYes: true }] : [])
})

test.each(['/continue', '/retry'])('%s begins no film anew whose state can not be read now', async (line) => {
  const { said, started } = await type(line, {
    getLastRun: () => record({ mode: 'auto', autoRunId: 'b', status: 'stopped' }),
    // A failed read must not pass for a film without a manifest, since that would start it from
    // the beginning. The error's message becomes the notice instead.
    loadManifest: () => Promise.reject(new Error(FILM_UNREADABLE)),
  })
  expect([said.at(-1), started]).toEqual([FILM_UNREADABLE, []])
})

test('a pro run starts again with all of its videos or not at all', async () => {
  const last = () => record({ mode: 'pro', status: 'stopped' })
  const attachments = [
    { slot: 'reference', fileName: 'Stil', sourcePath: null, saved: { kind: 'editing_style' } },
    { slot: 'target', fileName: 'wal.mp4', sourcePath: '/wal.mp4' },
  ] as const
  const whole = { getLastRun: last, lastVideos: () => attachments, isThere: async () => true }
  // The saved style has no sourcePath and needs no file; only the video is looked up.
  expect((await type('/continue', whole)).started).toEqual([{ prompt: 'Titel', attachments }])
  const returned: string[] = []
  const returnPrompt = (text: string) => void returned.push(text)
  // One missing video refuses the whole run, and the prompt goes back to the input field so that
  // it isn't lost.
  const { said, started } = await type('/retry', { ...whole, isThere: async () => false, returnPrompt })
  expect([started, said.at(-1)]).toEqual([[], expect.stringContaining('„wal.mp4“ liegt nicht mehr')])
  expect(returned).toEqual(['Titel'])
})

// The columns are the title, the last run, the card that turnSince returns, and words the notice
// must contain. The rows for a running run and for a detached project do have a card, so their
// refusal comes from the record, not from a lack of something to undo.
test.each<[string, Partial<ChatRunRecord> | null, string | undefined, string]>([
  [
    'takes back the step of the last run',
    { startedAt: 7 },
    'card',
    'Zurückgesetzt auf den Stand vor „Titel“.',
  ],
  ['leaves all as it is after a run that did nothing', {}, undefined, 'nichts verändert'],
  ['waits for the end of a run', { status: 'running' }, 'card', 'läuft noch'],
  [
    'names the project that a run made for itself',
    { detachedProject: { path: '/x', id: '1', name: 'Reise' } },
    'card',
    'ein eigenes Projekt „Reise“ angelegt',
  ],
  ['needs a run', null, 'card', 'Kein Lauf'],
])('/revert %s', async (_, last, card, words) => {
  const undone: unknown[] = []
  const { said } = await type('/revert', {
    getLastRun: () => last && record(last),
    turnSince: () => card,
    undoTurn: async (cardId) => {
      undone.push(cardId)
      return { ok: true, alone: true, later: [], prompt: 'Titel', inEditor: false }
    },
  })
  expect(said.at(-1)).toContain(words)
  // Only the row with startedAt may reach undoTurn, and with exactly the card that turnSince gave.
  expect(undone).toEqual(last?.startedAt ? ['card'] : [])
})

test('commands that are unknown or have nothing to do say so', async () => {
  expect((await type('/Undoo')).said).toEqual([
    '> /Undoo',
    expect.stringContaining('Unbekannter Befehl „/Undoo“.\nBefehle:'),
  ])
  // A failed undo without an error means that there is no step to take back; with one, its text
  // ends the notice.
  const undo = (outcome: object) => type('/undo', { undoTurn: async () => outcome as never })
  expect((await undo({ ok: false, error: null })).said.at(-1)).toMatch(/^Hier gibt es keinen Schritt/)
  expect((await undo({ ok: false, error: 'Platte voll' })).said.at(-1)).toMatch(
    /nicht zurücknehmen: Platte voll$/,
  )
})

// "later" lists the steps made after the undone one. By default they stay and are named as
// staying; with "alone" false they were taken back as well. Without a prompt the notice speaks of
// the last step.
test.each([
  [{ prompt: 'A' }, 'Zurückgesetzt auf den Stand vor „A“.'],
  [{}, 'Zurückgesetzt auf den Stand vor dem letzten Schritt.'],
  [{ prompt: 'A', later: ['B', 'C'] }, 'Nur „A“ ist zurückgenommen. „B“, „C“ bleiben.'],
  [
    { prompt: 'A', alone: false, later: ['B'] },
    'Zurückgesetzt auf den Stand vor „A“. Dieser Schritt hängt an späteren Änderungen, sie sind mit zurückgenommen: „B“.',
  ],
])('an undone turn %j reads', (turn, notice) => {
  expect(turnUndoNotice(turn)).toBe(notice)
})
