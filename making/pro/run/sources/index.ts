export { transcodeUploads, type Uploads } from './copies'
export { followUpFilesOnDisk } from './onDisk'
export { fetchInSoundLanguage } from './soundLanguage'
export { resolveSourceUrls, type SourceUrls } from './urls'
