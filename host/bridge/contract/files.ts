import type { OpenFileOptions, SaveFileOptions } from '@/common/dialogs'
import type { HandlerResult, ListResult } from '@/common/results'
import { family, notice, pageNotice, request } from '../kinds'
import type { SystemFolder, SystemInfo, SystemMemory } from './records'

/** Files, dialogs, downloads and facts of the system. */

export const fs = family('fs:', {
  exists: request<[filePath: string], { exists: boolean }>(),
  readFile: request<[filePath: string], HandlerResult<{ data: Uint8Array }>>(),
  writeFile: request<
    [filePath: string, data: string | Uint8Array | ArrayBuffer | number[], goesOn?: boolean],
    HandlerResult
  >(),
  copyFile: request<
    [sourcePath: string, targetPath: string],
    HandlerResult<{ size: number; path: string }>
  >(),
  deleteTemp: request<[filePath: string], HandlerResult>(),
  mkdir: request<[dirPath: string, options?: { recursive?: boolean; mode?: number }], HandlerResult>(),
  stat: request<[filePath: string], HandlerResult<{ size: number; mtimeMs: number; isFile: boolean }>>(),
  listDir: request<[dirPath: string], ListResult<{ entries: string[] }>>(),
})

export const shell = family('shell:', {
  openPath: request<[filePath: string], HandlerResult>(),
  openFolderOf: request<[filePath: string], HandlerResult>(),
})

export const download = family('download:', {
  url: request<
    [
      url: string,
      options?: {
        /** A page is refused otherwise: it comes in place of files that are gone. */
        acceptsPages?: boolean
        /** By a search, or on a page of others: then it leads nowhere into the own network. */
        isFound?: boolean
      },
    ],
    HandlerResult<{ data: Uint8Array; size: number; contentType: string }>
  >(),
  urlToFile: request<
    [url: string, destPath: string, projectPath?: string | null, size?: number],
    HandlerResult<{ path: string; size: number }>
  >(),
})

export const dialog = family('dialog:', {
  openFile: request<[options?: OpenFileOptions], string[]>(),
  saveFile: request<[options?: SaveFileOptions], string | null>(),
})

export const cache = family('cache:', {
  saveFrame: request<
    [clipId: string, frameNumber: number, dataURL: string],
    HandlerResult<{ path: string }>
  >(),
  loadFrame: request<[clipId: string, frameNumber: number], HandlerResult<{ data: string }>>(),
  clear: request<[], HandlerResult<{ deletedCount: number }>>(),
})

export const system = family('app:', {
  getInfo: request<[], SystemInfo>(),
  memory: request<[], SystemMemory>(),
  getPath: request<[name: SystemFolder], string>(),
})

export const displayAPI = family('display:', {
  /** On the first display beside the primary one, unless another is named. */
  open: request<[displayId?: number], HandlerResult>(),
  /** Opens it, moves it to the next display, or closes it behind the last one. */
  next: request<[], HandlerResult>(),
  close: request<[], HandlerResult>(),
  isActive: request<[], boolean>(),
  /** A PNG of all that the main window shows now, in the pixels of the screen. */
  captureWindow: request<[], HandlerResult<{ data: Uint8Array }>>(),
})

export const menu = family('menu:', {
  /** Carries out an entry of the application's menu. */
  choose: request<[id: string], void>(),
  onMediaImport: pageNotice<string[]>(),
})

/** The self-update has loaded a new version. */
export const update = family('update:', {
  onReady: notice<{ version: string }>(),
})
