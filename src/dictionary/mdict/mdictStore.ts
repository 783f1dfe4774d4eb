import { readSetting, writeSetting } from '../../db/database'
import { SETTINGS } from '../../db/settingKeys'
import { createSerialQueue } from '../../utils/async'
import { isRecord } from '../../utils/json'
import type { WriteReply, WriteRequest } from './fileWriter.worker'
import { type MdictInfo, STORAGE_UNSUPPORTED } from './mdictProtocol'

type ParsedFacts = Pick<
  MdictInfo,
  'wordCount' | 'encrypted' | 'compact' | 'hasResources' | 'headwordScript'
>

/** An imported dictionary; its files are `<id>.mdx` and `<id>.mdd` in the private file system. */
export interface MdictDictRecord extends ParsedFacts {
  id: string
  name: string
  /** Of the `.mdx` file, in bytes. */
  size: number
  createdAt: number
  enabled: boolean
}

/** Opens the files and says what they hold, as `loadMdict` does; fails for damaged ones. */
type MdictParser = (mdx: File, mdd: File | null) => Promise<ParsedFacts>

const DIRECTORY = 'nuvik-mdict'

const inTurn = createSerialQueue()

/** Stores a dictionary in place of an older one of the same name, which survives any failure. */
export async function importMdictDict(
  mdx: File,
  mdd: File | null,
  parse: MdictParser,
): Promise<MdictDictRecord> {
  const { wordCount, encrypted, compact, hasResources, headwordScript } = await parse(mdx, mdd)
  const createdAt = Date.now()
  const record: MdictDictRecord = {
    id: `d${createdAt.toString(36)}`,
    name: mdx.name.replace(/\.mdx$/i, ''),
    wordCount,
    encrypted,
    compact,
    hasResources: mdd !== null && hasResources,
    headwordScript,
    size: mdx.size,
    createdAt,
    enabled: true,
  }
  let former: MdictDictRecord[]
  try {
    await writeOpfsFile(`${record.id}.mdx`, mdx)
    if (mdd) await writeOpfsFile(`${record.id}.mdd`, mdd)
    former = await changeList((list) => [
      record,
      ...list.filter(({ name }) => name !== record.name),
    ])
  } catch (error) {
    await deleteFiles(record.id)
    throw error
  }
  for (const { id, name } of former) {
    if (name === record.name && id !== record.id) await deleteFiles(id)
  }
  await reopenFromStore(record, parse)
  return record
}

/** Adds a resource file to a stored dictionary. */
export async function attachMdictMdd(
  record: MdictDictRecord,
  mdd: File,
  parse: MdictParser,
): Promise<MdictDictRecord> {
  const mdx = await readOpfsFile(`${record.id}.mdx`)
  if (!mdx) throw new Error('本地找不到这本词典的 .mdx，请重新导入')
  const { hasResources, headwordScript } = await parse(mdx, mdd)
  if (!hasResources) throw new Error('这个 .mdd 里没有可用的资源，请确认选的是配套文件')
  await writeOpfsFile(`${record.id}.mdd`, mdd)
  const updated = { ...record, hasResources, headwordScript }
  await changeList((list) => list.map((stored) => (stored.id === record.id ? updated : stored)))
  await reopenFromStore(updated, parse)
  return updated
}

export async function removeMdictDict(id: string): Promise<void> {
  await changeList((list) => list.filter((record) => record.id !== id))
  await deleteFiles(id)
}

/** A dictionary that is switched off keeps its files; one that is loaded stays so until it is unloaded. */
export async function setMdictEnabled(id: string, enabled: boolean): Promise<void> {
  await changeList((list) =>
    list.map((record) => (record.id === id ? { ...record, enabled } : record)),
  )
}

/** The most recent import first. */
export async function listMdictDicts(): Promise<MdictDictRecord[]> {
  const stored = (await readSetting(SETTINGS.dictionaries)) as MdictDictRecord[]
  return stored.filter((record) => isRecord(record) && typeof record.id === 'string')
}

/** Only one dictionary is used at a time: the newest of the enabled ones. */
export async function getActiveMdictDict(): Promise<MdictDictRecord | null> {
  const enabled = (await listMdictDicts()).filter((record) => record.enabled)
  return enabled.sort((a, b) => b.createdAt - a.createdAt)[0] ?? null
}

export async function loadMdictFiles({
  id,
  hasResources,
}: MdictDictRecord): Promise<{ mdx: File; mdd: File | null } | null> {
  const mdx = await readOpfsFile(`${id}.mdx`)
  return mdx && { mdx, mdd: hasResources ? await readOpfsFile(`${id}.mdd`) : null }
}

/** Entries are read from the files at every lookup, and the user may move or delete those they picked. */
async function reopenFromStore(record: MdictDictRecord, parse: MdictParser): Promise<void> {
  const files = await loadMdictFiles(record)
  if (files) await parse(files.mdx, files.mdd).catch((error) => console.warn('[mdict]', error))
}

/** Resolves with the list as it was before. */
function changeList(
  change: (list: MdictDictRecord[]) => MdictDictRecord[],
): Promise<MdictDictRecord[]> {
  return inTurn(async () => {
    const list = await listMdictDicts()
    await writeSetting(SETTINGS.dictionaries, change(list))
    return list
  })
}

async function openDirectory(create = false): Promise<FileSystemDirectoryHandle> {
  return (await navigator.storage.getDirectory()).getDirectoryHandle(DIRECTORY, { create })
}

function readOpfsFile(name: string): Promise<File | null> {
  return openDirectory()
    .then((directory) => directory.getFileHandle(name))
    .then((handle) => handle.getFile())
    .catch(() => null)
}

/** A write that fails leaves the former contents. */
async function writeOpfsFile(name: string, contents: Blob): Promise<void> {
  if (!navigator.storage?.getDirectory) throw new Error(STORAGE_UNSUPPORTED)
  const handle = await (await openDirectory(true)).getFileHandle(name, { create: true })
  if ('createWritable' in handle) await contents.stream().pipeTo(await handle.createWritable())
  else await writeInWorker({ directory: DIRECTORY, name, contents })
}

/** For Safari before 26, whose pages can read files but not write them. */
async function writeInWorker(request: WriteRequest): Promise<void> {
  const worker = new Worker(new URL('./fileWriter.worker.ts', import.meta.url), { type: 'module' })
  try {
    const failure = await new Promise<WriteReply>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<WriteReply>) => resolve(data)
      worker.onerror = ({ message }) => reject(new Error(message))
      worker.postMessage(request)
    })
    if (failure) throw new Error(failure)
  } finally {
    worker.terminate()
  }
}

async function deleteFiles(id: string): Promise<void> {
  const remove = async (name: string) => (await openDirectory()).removeEntry(name)
  await Promise.allSettled([remove(`${id}.mdx`), remove(`${id}.mdd`)])
}
