import { expect, test } from 'vitest'
import { provideWorld, world } from '@/making/world'
import { buildAgentSystemPrompt } from '.'

test('the model learns where things are from the editor’s own tables, in a graphic how to draw', () => {
  const panels = ['Eigenschaften', 'Verlauf'].map((label) => ({ key: label, label }))
  provideWorld({ editor: { ...world.editor, panels: () => panels } })
  const video = buildAgentSystemPrompt({ reviewMode: true })
  expect(video).toContain('Right panel tabs: Eigenschaften, Verlauf (')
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
