import { NOT_WHOLE } from '@/host/bridge/longText'
import { failed } from '@/host/ground'
import { handleAnswering } from '@/host/handlers'
import { getCurrentProjectPath, refusalToWrite } from '../opening/currentProject'
import { loadTimeline, saveTimeline } from '../timeline/timelineManager'
import { textFrom } from './sentText'

export function registerTimelineHandlers() {
  handleAnswering('project:save', async (_, state) => {
    const projectPath = getCurrentProjectPath()
    if (!projectPath) return failed('Kein Projekt geöffnet')
    const refusal = await refusalToWrite(projectPath)
    return refusal ? failed(refusal) : saveTimeline(projectPath, state, true)
  })

  handleAnswering('timeline:load', (_, projectPath, version) => loadTimeline(projectPath, version))

  handleAnswering('timeline:save', async (_, projectPath, state, createHistory) => {
    const refusal = await refusalToWrite(projectPath)
    return refusal ? failed(refusal) : saveTimeline(projectPath, state, createHistory ?? true)
  })

  handleAnswering('timeline:saveText', async (page, projectPath, change, createHistory) => {
    const text = textFrom(page, change)
    if (text === null) return NOT_WHOLE
    const refusal = await refusalToWrite(projectPath)
    return refusal ? failed(refusal) : saveTimeline(projectPath, JSON.parse(text), createHistory)
  })
}
