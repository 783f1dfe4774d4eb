/*
 * Takes one MDX dictionary through its life on the reading settings page: import, adding a
 * resource file, two failed replacements, a reload and removal. The dictionary files are built in
 * memory and handed to the app's file choosers.
 */
import { expect, type Page, test } from '@playwright/test'
import { buildMdd, buildMdx } from '../fixtures/mdict'

const file = (name: string, bytes: Uint8Array) => ({
  name,
  mimeType: '',
  buffer: Buffer.from(bytes),
})

async function choose(page: Page, button: string, picked: ReturnType<typeof file>) {
  // Waiting starts before the click and is awaited after it; otherwise the chooser could open
  // unnoticed.
  const dialog = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: button }).click()
  await (await dialog).setFiles(picked)
}

test('a dictionary is imported, completed, kept over a damaged one and removed', async ({
  page,
}) => {
  const mdx = buildMdx([['river', 'a stream']], {
    version: '1.2',
    encoding: 'UTF-16',
    compression: 'lzo',
  })
  const mdd = file('Own.mdd', buildMdd([['\\a.css', 'p {}']]))
  const row = page.getByRole('button', { name: '导入 MDX 词典' })
  await page.goto('/#/settings/reading')
  await choose(page, '导入 MDX 词典', mdd)
  await expect(page.getByText('请选择 .mdx 文件')).toBeVisible()

  await choose(page, '导入 MDX 词典', file('Own.mdx', mdx))
  // A resource file without entries is refused, and the offer to add one must remain for the next
  // try.
  await choose(page, '现在补上', file('Empty.mdd', buildMdd([])))
  await expect(page.getByText('补充失败：这个 .mdd 里没有可用的资源')).toBeVisible()
  await choose(page, '补充 .mdd 资源包', mdd)
  await expect(page.getByText('资源包已补上，图片与样式现在可用')).toBeVisible()

  // Lacks its last four bytes. Neither this file nor the encrypted one may replace the dictionary
  // already stored.
  await choose(page, '导入 MDX 词典', file('Own.mdx', mdx.subarray(0, -4)))
  await expect(page.getByText('导入失败：文件不完整，或不是 MDict 词典')).toBeVisible()
  await choose(page, '导入 MDX 词典', file('Own.mdx', buildMdx([], { encrypted: '1' })))
  await expect(page.getByText('导入失败：这本词典已加密，无法导入')).toBeVisible()
  // Only what was really stored survives this, so the row proves that the word and the resources
  // are still there.
  await page.reload()
  await expect(row).toContainText('Own · 1词 · 英文词条 · 含资源')

  await page.getByRole('button', { name: '移除已导入词典' }).click()
  await expect(page.getByText('已移除本地导入的词典')).toBeVisible()
  await expect(row).toContainText('先选 .mdx')
})
