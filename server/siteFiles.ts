import { Hono } from 'hono'

const CHANGELOG = [
  {
    channel: 'prod',
    versionName: '0.1.0',
    versionCode: 1,
    publishedAt: '2026-12-26T12:00:00',
    notes: [
      { type: 'feature', text: '阅读 EPUB、MOBI 与 TXT：点词即查，生词着色，逐句听书' },
      { type: 'feature', text: '把书里的生词做成闪卡，按 FSRS 安排复习，也可导入卡包' },
      { type: 'feature', text: '测试词汇量，估算每本书对你的难度' },
      { type: 'feature', text: '导出与恢复备份' },
      { type: 'note', text: 'Vantrel 的第一个版本。' },
    ],
  },
]

/** The stand-in has no legal texts of its own; its pages say so, and what it keeps. */
const LEGAL_PAGES = [
  [
    '/terms.html',
    '用户协议',
    '这是随 Vantrel 源码运行的本地替身服务器，仅供试用与开发，没有正式的用户协议。',
  ],
  [
    '/privacy.html',
    '隐私政策',
    '卡片、书籍和阅读记录只保存在你的设备上。账号与推荐的书目保存在运行这台替身服务器的电脑上；配置了模型时，用于 AI 功能的文字会发送给该模型。',
  ],
] as const

/** What the maker publishes beside the app: screen texts, update feeds, changelog, legal pages. */
export function siteFiles(): Hono {
  const routes = new Hono()
  routes.get('/api/v1/content/pages', (c) => c.json({ version: 1, pages: {} }))
  routes.get('/changelog.json', (c) => c.json(CHANGELOG))
  // The models' files are the maker's, so the stand-in has none to offer.
  routes.get('/bookstore/tts/manifest.json', (c) => c.json({ models: {} }))
  for (const [path, title, text] of LEGAL_PAGES) {
    routes.get(path, (c) =>
      c.html(
        `<!doctype html><html lang="zh-CN"><meta name="viewport" content="width=device-width"><title>${title}</title><h1>${title}</h1><p>${text}</p>`,
      ),
    )
  }
  for (const [path, channel] of [
    ['/version.json', 'prod'],
    ['/beta-version.json', 'beta'],
  ] as const) {
    routes.get(path, (c) =>
      c.json({
        versionCode: 1,
        versionName: '0.1.0',
        minSupportedVersionCode: 0,
        channel,
        releaseNotes: '',
        apkUrl: '',
        sha256: '',
      }),
    )
  }
  return routes
}
