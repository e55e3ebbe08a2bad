/*
 * Runs updateDetails against a stubbed desktop API and checks which pictures reach the written
 * project details. Three known characters each get a master sheet, but only the one who is alive
 * and unhurt may keep it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { normalizeProjectDetails, type ProjectDetails } from '@/common/details'
import { storyboardFromModel } from '@/making/script'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import { createManifest } from '../manifest'
import { updateDetails } from './details'

// Takes the stubbed desktopApi away again, so it cannot leak into another test.
afterEach(() => void vi.unstubAllGlobals())

test('pictures of somebody with a bandage, or of a portrait, are not those that later films are drawn after', async () => {
  // The states decide the result: "verletzt" and "tot" must both lead to an empty image list.
  const people = { Anna: 'lebt', Bo: 'verletzt', Ida: 'tot' }
  const characters = Object.entries(people).map(([name, state]) => ({ name, status: { state } }))
  const details = normalizeProjectDetails({ characters })
  let saved: ProjectDetails | undefined
  const folders = {
    readDetails: async () => ({ success: true, details }),
    // Catches what would be written, for the check at the end.
    writeDetails: async (_: string, written: ProjectDetails) => {
      saved = written
      return { success: true }
    },
    // Answers the asset's name as its path, which makes the expected image name readable.
    addAsset: async (_: string, _source: string, name: string) => ({ success: true, relativePath: name }),
  }
  vi.stubGlobal('desktopApi', { projectAPI: { folders } })
  // The lower-case ids tie these entities to the packs below.
  const entities = Object.keys(people).map((name) => ({
    id: name.toLowerCase(),
    kind: 'character',
    name,
    descriptor: 'x',
  }))
  const scenes = [{ narration: [], shots: [{ action: 'x' }] }]
  const projectFolder = { id: 'f', name: 'Hof', path: '/hof', kind: 'series' }
  const run = {
    ...createManifest({ runId: 'run00002', brief: { ...DEFAULT_AUTO_BRIEF, projectFolder } }),
    details,
    storyboard: storyboardFromModel({ title: 'Zwei', entities, scenes }).storyboard!,
    references: {
      packs: Object.fromEntries(entities.map(({ id }) => [id, { master: { path: `/film/${id}.png` } }])),
      stills: {},
    },
  }
  // With no transport no model is asked, so the images come from the run's own sheets alone.
  await updateDetails(run, null, { tell: () => {} } as never, { throwIfStopped: () => {} } as never)
  expect(saved!.characters.map(({ images }) => images)).toEqual([['anna-run00002__master'], [], []])
})
