/*
 * Checks the agent's system prompt against the tables it is built from. One test puts its own
 * panels and media sources into the editor world and looks for their labels in the prompt of a
 * film, then expects the prompt of a graphic to leave the editor out. The other compares the tool
 * names in the prompt with the tools offered for the same kind of project.
 */
import { expect, test } from 'vitest'
import { provideWorld, world } from '@/making/world'
import { AGENT_TOOL_NAMES, offeredTools } from '../tools'
import { buildAgentSystemPrompt } from '.'

test('the model learns where things are from the editor’s own tables, in a graphic how to draw', () => {
  const panels = [
    { key: 'inspector', label: 'Eigenschaften' },
    { key: 'history', label: 'Verlauf' },
  ] as const
  const mediaSources = () => ['Medien', 'Grafiken']
  // Everything else of the editor is spread in from the present world, so only the two tables that
  // the prompt quotes are replaced.
  provideWorld({ editor: { ...world.editor, panels: () => panels, mediaSources } })
  const video = buildAgentSystemPrompt({ reviewMode: true })
  expect(video).toContain('Right panel tabs: Eigenschaften, Verlauf (')
  expect(video).toContain('Media panel (left rail): Medien, Grafiken.')
  // Clip types with the same categories stand together.
  expect(video).toMatch(
    /; image,sticker,\S+: Video\/Animation; .*text: Inhalt\/Stil\/\S+; shape: own shape inspector; /,
  )
  expect(video.split('\n').at(-1)).toContain('REVIEW MODE')
  const graphic = buildAgentSystemPrompt({ hasGraphics: true })
  expect(graphic).toContain('This project is a GRAPHIC')
  expect(graphic).not.toContain('EDITOR UI')
  expect(graphic).toContain('<tool_call>')
})

test.each([
  ['a film', false],
  ['a graphic', true],
])('in %s the model hears only of tools that it is offered', (_, hasGraphics) => {
  const offered = new Set(offeredTools({ graphics: hasGraphics }, []).map(({ name }) => name))
  const prompt = buildAgentSystemPrompt({ hasGraphics, hasGraphicProjects: true, reviewMode: true })
  // Only names in backticks count as tools, so a common word that is also a tool name does no
  // harm.
  expect(AGENT_TOOL_NAMES.filter((name) => prompt.includes(`\`${name}\``) && !offered.has(name))).toEqual([])
})
