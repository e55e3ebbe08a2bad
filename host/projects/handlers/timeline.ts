/*
 * Loads and saves timelines. `project:save` writes to whatever project the session has open, while
 * the other messages name theirs; each save first asks `refusalToWrite`, where null means go on.
 */
import { NOT_WHOLE } from '@/host/bridge/longText'
import { failed } from '@/host/ground'
import { handleAnswering } from '@/host/handlers'
import { getCurrentProjectPath, refusalToWrite } from '../opening/currentProject'
import { loadTimeline, saveTimeline } from '../timeline/timelineManager'
import { textFrom } from './sentText'
import { handleWriting } from './writing'

export function registerTimelineHandlers() {
  handleAnswering('project:save', async (_, state) => {
    const projectPath = getCurrentProjectPath()
    if (!projectPath) return failed('Kein Projekt geöffnet')
    return (await refusalToWrite(projectPath)) ?? saveTimeline(projectPath, state, true)
  })

  handleAnswering('timeline:load', (_, projectPath, version) => loadTimeline(projectPath, version))

  handleWriting('timeline:save', (path, state, history) => saveTimeline(path, state, history ?? true))

  handleAnswering('timeline:saveText', async (page, projectPath, change, createHistory) => {
    // The receiver takes the change before any refusal is asked for, so it keeps up with the page
    // even when the save is refused.
    const text = textFrom(page, change)
    if (text === null) return NOT_WHOLE
    return (await refusalToWrite(projectPath)) ?? saveTimeline(projectPath, JSON.parse(text), createHistory)
  })
}
