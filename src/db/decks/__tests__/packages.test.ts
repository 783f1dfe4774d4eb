/*
 * Checks that saved card packs are limited in number and unique by file name, using an in-memory
 * database.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { deletePackage, getPackageBlob, getPackages, savePackage } from '../../database'

const bytes = (text: string) => new TextEncoder().encode(text).buffer

test('the six latest card packs are kept, one for each file name', async () => {
  const ids: number[] = []
  for (let i = 1; i <= 7; i++) ids.push(await savePackage(`${i}.apkg`, bytes(`${i}`), ['d'], i))
  const names = async () => (await getPackages()).map(({ filename }) => filename)
  expect(await names()).toEqual(['2.apkg', '3.apkg', '4.apkg', '5.apkg', '6.apkg', '7.apkg'])
  expect(await getPackageBlob(ids[0]!)).toBeNull()

  // A known file name gives back the existing id, even for two calls at once, and the stored bytes
  // stay as they were.
  const both = await Promise.all([1, 2].map(() => savePackage('7.apkg', bytes('other'), [], 99)))
  expect(both).toEqual([ids[6], ids[6]])
  expect(await getPackageBlob(ids[6]!)).toEqual(bytes('7'))

  // Deleting a pack that is already gone must do nothing.
  await deletePackage(ids[6]!)
  await deletePackage(ids[6]!)
  expect(await names()).toHaveLength(5)
})
