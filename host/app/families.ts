import { mayFail } from '@/common/basics'
import { registerVdm2Handlers } from '@/host/analysis'
import { registerCollaborationHandlers } from '@/host/collaboration'
import { registerCoverHandlers } from '@/host/covers'
import { registerDisplayHandlers } from '@/host/display'
import { registerDownloadHandlers } from '@/host/downloads'
import { registerDuzClient } from '@/host/duz'
import { registerZqApiHandlers } from '@/host/engines/account'
import { registerBlockoutHandlers } from '@/host/engines/blockout'
import { registerGpuFitHandlers, stopGpuFit } from '@/host/engines/card'
import { registerComfyHandlers } from '@/host/engines/comfy'
import { registerDuzHandlers, restartDuz } from '@/host/engines/editing'
import { registerLipSyncHandlers } from '@/host/engines/lipsync'
import { registerUpscaleHandlers } from '@/host/engines/upscale'
import { registerVoiceStudioHandlers } from '@/host/engines/voiceStudio'
import { registerVoiceHandlers } from '@/host/engines/voices'
import { registerStillFrameHandler, registerWysiwygExportHandlers, warmIntraFromNowOn } from '@/host/export'
import { registerGatewayHandlers } from '@/host/gateway'
import { handle, notifyPages } from '@/host/handlers'
import { registerApiProxyHandlers } from '@/host/keys'
import { registerSavedLibraryHandlers } from '@/host/library'
import { setupReverseClipHandlers } from '@/host/media'
import { registerMediaHandlers } from '@/host/media-handlers'
import { registerMenuHandlers } from '@/host/menu'
import { registerQwenHandlers, registerVisionHandlers, registerZqEditorHandlers } from '@/host/models'
import { registerMotionHandlers } from '@/host/motion'
import { registerMulticamHandlers } from '@/host/multicam'
import { registerNarrationJoinHandlers } from '@/host/narration'
import {
  registerLinkDownloadHandlers,
  registerSocialPublishHandlers,
  registerWebSearchHandlers,
} from '@/host/outside'
import { systemFolder } from '@/host/paths'
import { registerProjectHandlers } from '@/host/projects'
import { isRemote, registerRemote, takeOverHeavyHandlers } from '@/host/remote'
import { registerServerHandlers } from '@/host/servers'
import { registerSystemHandlers } from '@/host/system'
import { registerUsageHandlers } from '@/host/usage'
import { app } from './context'
import { quit } from './quit'

export interface HandlerFamily {
  /** Names the family when it fails to register. */
  label: string
  register(): void | Promise<void>
}

/** Who answers the pages' requests, in the order of registration. A later answer to one request wins. */
export const handlerFamilies: HandlerFamily[] = [
  { label: 'system', register: () => registerSystemHandlers(app) },
  {
    label: 'project',
    register: () =>
      registerProjectHandlers(
        async (question) => (await app.shell?.showMessage(app.mainWindow, question)) ?? 0,
      ),
  },
  { label: 'saved library', register: registerSavedLibraryHandlers },
  { label: 'cover', register: registerCoverHandlers },
  { label: 'menu', register: () => registerMenuHandlers(app) },
  { label: 'collaboration', register: registerCollaborationHandlers },
  { label: 'second screen', register: () => registerDisplayHandlers(app) },
  { label: 'download', register: registerDownloadHandlers },
  { label: 'media', register: registerMediaHandlers },
  { label: 'reverse-clip', register: () => setupReverseClipHandlers({ handle, notify: notifyPages }) },
  { label: 'API proxy', register: () => registerApiProxyHandlers({ userData: systemFolder('userData') }) },
  { label: 'gateway', register: registerGatewayHandlers },
  { label: 'usage', register: registerUsageHandlers },
  { label: 'own servers', register: registerServerHandlers },
  { label: 'editing model', register: registerZqEditorHandlers },
  { label: 'language model', register: registerQwenHandlers },
  { label: 'vision model', register: registerVisionHandlers },
  { label: 'account backend', register: registerZqApiHandlers },
  { label: 'editing backend', register: () => registerDuzHandlers(app) },
  { label: 'projects of the editing backend', register: registerDuzClient },
  { label: 'graphics card', register: registerGpuFitHandlers },
  { label: 'generation server', register: registerComfyHandlers },
  { label: 'upscaler', register: registerUpscaleHandlers },
  { label: 'local voices', register: registerVoiceHandlers },
  { label: 'lip sync', register: registerLipSyncHandlers },
  { label: 'blockout renderer', register: registerBlockoutHandlers },
  { label: 'speech server', register: registerVoiceStudioHandlers },
  { label: 'narration join', register: registerNarrationJoinHandlers },
  { label: 'video analysis', register: () => registerVdm2Handlers(app) },
  { label: 'WYSIWYG export', register: () => registerWysiwygExportHandlers(app) },
  { label: 'export preparation', register: warmIntraFromNowOn },
  { label: 'multicam', register: registerMulticamHandlers },
  { label: 'motion', register: registerMotionHandlers },
  { label: 'still frame', register: () => registerStillFrameHandler(app) },
  { label: 'link download', register: registerLinkDownloadHandlers },
  { label: 'web search', register: registerWebSearchHandlers },
  { label: 'publishing', register: () => void registerSocialPublishHandlers() },
  {
    label: 'remote',
    register: () => registerRemote({ restartEditing: restartDuz, quit: () => void quit() }),
  },
  {
    label: 'work on another PC',
    register() {
      takeOverHeavyHandlers()
      if (isRemote()) stopGpuFit()
    },
  },
]

/** One family that fails costs one feature, never the others. */
export async function registerFamilies(families = handlerFamilies) {
  for (const { label, register } of families) {
    await mayFail(`[Main] ${label} handlers failed to register:`, register)
  }
}
