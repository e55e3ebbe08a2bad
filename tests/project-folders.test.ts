import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import type { RunningApp } from './app'
import { say, section, startChat, untilIdle } from './chat'
import { click, prepareTests, testFolder } from './helpers'

const folder = testFolder('project-folders')
let llm: ScriptedLlm
let app: RunningApp

prepareTests(async () => {
  llm = await startLlm()
  app = await startChat(folder, { QWEN_BASE_URL: llm.url }, { videoeditor_agent_review: false })
})

const plan = (wanted: object) => ({ when: 'Existing folders', text: JSON.stringify(wanted) })
const inside = (...folders: string[]) =>
  readdirSync(join(app.projectsRoot, ...folders), { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'))
    .map(({ name }) => name)
    .sort()

test('season folders come by asking, projects go into them, and what else was asked for is done', async () => {
  const { page } = app
  llm.add(plan({ create_range: [{ pattern: 'Staffel {n}', from: 1, to: 3, kind: 'series' }], rest: '' }))
  await say(app, 'Leg für die Staffeln 1 bis 3 je einen Projektordner an')
  await page.waitForSelector('text/3 Projektordner erstellt: Staffel 1, Staffel 2, Staffel 3')
  expect(inside()).toEqual(['Staffel 1', 'Staffel 2', 'Staffel 3'])

  llm.add(
    'Folge 1',
    { calls: [{ name: 'set_project_name', arguments: { name: 'Folge 1' } }] },
    'Heißt jetzt so.',
  )
  await say(app, 'Nenne das Projekt Folge 1')
  await page.waitForSelector('text/Heißt jetzt so.')
  await untilIdle(app)
  const move = [{ project: 'Folge 1', folder: 'Staffel 2' }]
  llm.add(plan({ move, rest: 'Schreib einen Titel' }))
  llm.add({ text: 'Welchen denn?', times: 2 })
  await say(app, 'Verschieb Folge 1 in den Ordner Staffel 2 und schreib einen Titel')
  await page.waitForSelector('text/Verschoben: Folge 1 → Staffel 2')
  await page.waitForSelector('text/Welchen denn?')
  expect(inside('Staffel 2')).toContain('Folge 1')

  await click(page, section('Startseite'))
  await page.waitForSelector('text/Staffel 3')
})
