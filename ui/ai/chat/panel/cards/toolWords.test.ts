import { expect, test } from 'vitest'
import { AGENT_TOOL_NAMES } from '@/making/agent'
import { toolWords } from './toolWords'

test('every tool of the assistant has words for people', () => {
  expect(AGENT_TOOL_NAMES.filter((name) => toolWords(name) === toolWords('none'))).toEqual([])
})
