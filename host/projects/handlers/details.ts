/*
 * Joins three page requests to the shelf functions that read and write a folder's details;
 * `addAsset` waits for `validatePath`, so a rejected source path never gets as far as it.
 */
import { handleAnswering } from '@/host/handlers'
import { validatePath } from '@/host/paths'
import { addAsset, readDetails, writeDetails } from '../shelf/projectDetails'

export function registerDetailsHandlers() {
  handleAnswering('folders:readDetails', (_, folderPath) => readDetails(folderPath))
  handleAnswering('folders:writeDetails', (_, folderPath, details, markdown) =>
    writeDetails(folderPath, details, markdown),
  )
  handleAnswering('folders:addAsset', async (_, folderPath, sourcePath, name) =>
    addAsset(folderPath, await validatePath(sourcePath), name),
  )
}
