// Lets one process at a time do something in this folder.
import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { setTimeout } from 'node:timers/promises'

function isRunning(pid) {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return error.code === 'EPERM'
  }
}

/** Waits while another process that still runs holds the file. */
export async function alone(file, work) {
  mkdirSync(dirname(file), { recursive: true })
  for (let told = false; ; ) {
    try {
      writeFileSync(file, `${process.pid}`, { flag: 'wx' })
      break
    } catch (error) {
      if (error.code !== 'EEXIST') throw error
    }
    if (isLeft(file)) rmSync(file, { force: true })
    else {
      if (!told) console.log('Ein anderer Start richtet Zerquill gerade ein…')
      told = true
      await setTimeout(500)
    }
  }
  const leave = () => rmSync(file, { force: true })
  process.once('exit', leave)
  try {
    return await work()
  } finally {
    process.off('exit', leave)
    leave()
  }
}

/** Whether the one who wrote it has gone; one that is just writing its number has a moment for it. */
function isLeft(file) {
  try {
    const holder = Number(readFileSync(file, 'utf8'))
    return holder ? !isRunning(holder) : Date.now() - statSync(file).mtimeMs > 5000
  } catch {
    return false
  }
}
