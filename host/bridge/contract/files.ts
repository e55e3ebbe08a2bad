import type { OpenFileOptions, SaveFileOptions } from '@/common/dialogs'
import type { HandlerResult, ListResult } from '@/common/results'
import { notice, of, pageNotice, request } from '../kinds'
import type { SystemFolder, SystemInfo, SystemMemory } from './records'

/** Files, dialogs, downloads and facts of the system. */

export const fs = {
  exists: request('fs:exists', of<(filePath: string) => { exists: boolean }>()),
  readFile: request('fs:readFile', of<(filePath: string) => HandlerResult<{ data: Uint8Array }>>()),
  writeFile: request(
    'fs:writeFile',
    of<(filePath: string, data: string | Uint8Array | ArrayBuffer | number[]) => HandlerResult>(),
  ),
  copyFile: request(
    'fs:copyFile',
    of<(sourcePath: string, targetPath: string) => HandlerResult<{ size: number; path: string }>>(),
  ),
  deleteTemp: request('fs:deleteTemp', of<(filePath: string) => HandlerResult>()),
  mkdir: request(
    'fs:mkdir',
    of<(dirPath: string, options?: { recursive?: boolean; mode?: number }) => HandlerResult>(),
  ),
  stat: request(
    'fs:stat',
    of<(filePath: string) => HandlerResult<{ size: number; mtimeMs: number; isFile: boolean }>>(),
  ),
  listDir: request('fs:listDir', of<(dirPath: string) => ListResult<{ entries: string[] }>>()),
}

export const shell = {
  openPath: request('shell:openPath', of<(filePath: string) => HandlerResult>()),
  openFolderOf: request('shell:openFolderOf', of<(filePath: string) => HandlerResult>()),
}

export const download = {
  url: request(
    'download:url',
    of<
      (
        url: string,
        options?: {
          /** A page is refused otherwise: it comes in place of files that are gone. */
          acceptsPages?: boolean
          /** By a search, or on a page of others: then it leads nowhere into the own network. */
          isFound?: boolean
        },
      ) => HandlerResult<{ data: Uint8Array; size: number; contentType: string }>
    >(),
  ),
  urlToFile: request(
    'download:urlToFile',
    of<
      (
        url: string,
        destPath: string,
        projectPath?: string | null,
        /** What one's own file is known to have: it may be larger than what others offer. */
        size?: number,
      ) => HandlerResult<{ path: string; size: number }>
    >(),
  ),
}

export const dialog = {
  openFile: request('dialog:openFile', of<(options?: OpenFileOptions) => string[]>()),
  saveFile: request('dialog:saveFile', of<(options?: SaveFileOptions) => string | null>()),
}

export const cache = {
  saveFrame: request(
    'cache:saveFrame',
    of<(clipId: string, frameNumber: number, dataURL: string) => HandlerResult<{ path: string }>>(),
  ),
  loadFrame: request(
    'cache:loadFrame',
    of<(clipId: string, frameNumber: number) => HandlerResult<{ data: string }>>(),
  ),
  clear: request('cache:clear', of<() => HandlerResult<{ deletedCount: number }>>()),
}

export const system = {
  getInfo: request('app:getInfo', of<() => SystemInfo>()),
  memory: request('app:memory', of<() => SystemMemory>()),
  getPath: request('app:getPath', of<(name: SystemFolder) => string>()),
}

export const displayAPI = {
  /** On the first display beside the primary one, unless another is named. */
  open: request('display:open', of<(displayId?: number) => HandlerResult>()),
  /** Opens it, moves it to the next display, or closes it behind the last one. */
  next: request('display:next', of<() => HandlerResult>()),
  close: request('display:close', of<() => HandlerResult>()),
  isActive: request('display:isActive', of<() => boolean>()),
  /** A PNG of all that the main window shows now, in the pixels of the screen. */
  captureWindow: request('display:captureWindow', of<() => HandlerResult<{ data: Uint8Array }>>()),
}

export const menu = {
  /** Carries out an entry of the application's menu. */
  choose: request('menu:choose', of<(id: string) => void>()),
  onMediaImport: pageNotice('menu:mediaImport', of<string[]>()),
}

/** The self-update has loaded a new version. */
export const update = {
  onReady: notice('update:ready', of<{ version: string }>()),
}
