/** The vocabulary models that have been studied. A result is labelled with its variant's code. */

type ModelKind = 'estimator' | 'claim-model'
/**
 * Families and variants each carry their own, and the two can differ: family NM-0009 is
 * 'production', yet of its eight variants only NM-0009.02 is.
 */
type ModelStatus = 'retired' | 'experimental' | 'production' | 'diagnostic'
/**
 * A good outcome does not make a variant 'production': NM-0004.02 is 'positive' and still
 * 'experimental'.
 */
type Outcome = 'baseline' | 'positive' | 'neutral' | 'negative' | 'best-experimental'

/**
 * Stays inside this module: a variant copies its family's code and kind, and its name too unless
 * IMPLEMENTED gives another.
 */
interface LabModelFamily {
  modelCode: string
  name: string
  kind: ModelKind
  status: ModelStatus
  /**
   * Year, month and day with leading zeros, so that text order is also date order.
   */
  introduced: string
  description: string
}

interface LabModelVariant {
  /** The family's code and a serial. */
  code: string
  modelCode: string
  /**
   * What callers look a variant up by. It has to be unique over all families: the lookup takes the
   * first match, so a second variant with the same id would silently get the code of the first.
   */
  variantId: string
  name: string
  /**
   * Not a key: all thirteen NM-0004 variants share 'tier-curve-mixture', which is also the
   * variantId of one of them.
   */
  engineId: string
  kind: ModelKind
  status: ModelStatus
  outcome: Outcome
  /** The evaluation tracks that scored it. */
  tracks: string[]
  /** Module and entry function; only for variants whose code is in this repository. */
  file?: string
  /**
   * Plain text, as `file` is: the registry imports no estimator, so the compiler will not notice
   * when a function is renamed or moved.
   */
  factory?: string
  /**
   * The lookup below ignores these: 'tier' is an alias of NM-0001.01, but labVariantCode('tier')
   * throws.
   */
  aliases?: string[]
  notes?: string
}

/**
 * In order: modelCode, name, kind, status, introduced, description. Four of the six are plain
 * strings, so two of them can be swapped without a type error.
 */
type FamilyRow = [string, string, ModelKind, ModelStatus, string, string]
/**
 * In order: code, variantId, engineId, status, outcome, tracks. The kind is absent because it
 * comes from the family. The first three are plain strings, which the compiler cannot tell apart.
 */
type VariantRow = [string, string, string, ModelStatus, Outcome, string[]]

// biome-ignore format: a table, one family a line
const FAMILY_ROWS: FamilyRow[] = [
  ['NM-0001', '档位模型', 'estimator', 'retired', '2026-08-20', '按考试档位抽样，以平均得分定边界档'],
  ['NM-0002', '频率曲线', 'estimator', 'experimental', '2026-10-18', '按词频排名拟合认识率曲线'],
  ['NM-0003', '档位采样 + 频率曲线', 'estimator', 'experimental', '2026-10-18', '档位抽样，频率曲线估计'],
  ['NM-0004', 'shape gate（档位-频率混合）', 'estimator', 'experimental', '2026-10-18', '按答案形状在档位与曲线之间取舍'],
  ['NM-0005', '有序 logit / GRM', 'estimator', 'experimental', '2026-10-19', '把三级答案当作有序等级建模'],
  ['NM-0006', 'VST 式四选一', 'estimator', 'experimental', '2026-10-19', '每词四个释义选一'],
  ['NM-0007', 'Yes/No + 伪词', 'estimator', 'experimental', '2026-10-19', '是非题，以伪词校正猜测'],
  ['NM-0008', 'Yes/No 同题集', 'estimator', 'experimental', '2026-10-19', '在档位模型的题集上只问是非'],
  ['NM-0009', '二值边界', 'estimator', 'production', '2026-10-19', '以“至少模糊”的比例定边界档'],
  ['NM-0010', '词级 claim', 'claim-model', 'diagnostic', '2026-10-19', '判断单个词是否已掌握'],
]

// biome-ignore format: a table, one variant a line
const VARIANT_ROWS: VariantRow[] = [
  ['NM-0001.01', 'current', 'tier', 'retired', 'baseline', ['v2', 'v3-D']],
  ['NM-0001.02', 'current-plan', 'tier', 'retired', 'baseline', ['v3-E']],
  ['NM-0002.01', 'freq-rank-pure', 'freq-curve', 'experimental', 'negative', ['v2']],
  ['NM-0003.01', 'tier-cur', 'tier-freq', 'experimental', 'neutral', ['legacy-v1']],
  ['NM-0003.02', 'tier-guessfix-b3', 'tier-freq', 'experimental', 'negative', ['v2']],
  ['NM-0004.01', 'tier-curve-mixture', 'tier-curve-mixture', 'experimental', 'positive', ['v2']],
  ['NM-0004.02', 'shape-gate', 'tier-curve-mixture', 'experimental', 'positive', ['v3-D']],
  ['NM-0004.03', 'shape-gate-plan', 'tier-curve-mixture', 'experimental', 'positive', ['v3-E']],
  ['NM-0004.04', 'tier-curve-high-bma', 'tier-curve-mixture', 'experimental', 'neutral', ['v2']],
  ['NM-0004.05', 'tier-curve-tail', 'tier-curve-mixture', 'experimental', 'neutral', ['v2']],
  ['NM-0004.06', 'tier-curve-bma', 'tier-curve-mixture', 'experimental', 'negative', ['v2']],
  ['NM-0004.07', 'tier-curve-hard', 'tier-curve-mixture', 'experimental', 'neutral', ['v2']],
  ['NM-0004.08', 'tier-curve-info', 'tier-curve-mixture', 'experimental', 'negative', ['v2']],
  ['NM-0004.09', 'tier-curve-info-high', 'tier-curve-mixture', 'experimental', 'neutral', ['v2']],
  ['NM-0004.10', 'tier-curve-b7bma', 'tier-curve-mixture', 'experimental', 'neutral', ['v2']],
  ['NM-0004.11', 'tier-curve-guessfix', 'tier-curve-mixture', 'experimental', 'negative', ['v2']],
  ['NM-0004.12', 'tier-curve-mixture-vague', 'tier-curve-mixture', 'experimental', 'neutral', ['v2']],
  ['NM-0004.13', 'tier-curve-mixture-vague30', 'tier-curve-mixture', 'experimental', 'neutral', ['v2']],
  ['NM-0005.01', 'ordinal-rank', 'ordinal-rank', 'experimental', 'negative', ['v2']],
  ['NM-0006.01', 'vst-4choice', 'vst-4choice', 'experimental', 'negative', ['v2']],
  ['NM-0006.02', 'vst-4choice-tier', 'vst-4choice', 'experimental', 'negative', ['v2']],
  ['NM-0007.01', 'yesno-pseudo', 'yesno', 'experimental', 'negative', ['v2']],
  ['NM-0007.02', 'yesno-raw', 'yesno', 'experimental', 'negative', ['v2']],
  ['NM-0007.03', 'yesno-tier', 'yesno', 'experimental', 'negative', ['v2']],
  ['NM-0008.01', 'yesno-current', 'yesno-same-item', 'experimental', 'negative', ['v2']],
  ['NM-0008.02', 'yesno-current-lenient', 'yesno-same-item', 'experimental', 'negative', ['v2']],
  ['NM-0009.01', 'robust-boundary-plan', 'robust-boundary', 'experimental', 'positive', ['v3-E']],
  ['NM-0009.02', 'robust-boundary-seg-plan', 'robust-boundary', 'production', 'best-experimental', ['v3-E']],
  ['NM-0009.03', 'aligned-boundary-085', 'aligned-boundary', 'experimental', 'negative', ['v3-D']],
  ['NM-0009.04', 'aligned-boundary-085-dw', 'aligned-boundary-dw', 'experimental', 'negative', ['v3-D']],
  ['NM-0009.05', 'structure-plan', 'structure', 'experimental', 'negative', ['v3-E']],
  ['NM-0009.06', 'structure-guess-plan', 'structure-guess', 'experimental', 'negative', ['v3-E']],
  ['NM-0009.07', 'structure-anchor-plan', 'structure-anchor', 'experimental', 'negative', ['v3-E']],
  ['NM-0009.08', 'structure-anchor-shrink2-plan', 'structure-anchor-shrink2', 'experimental', 'negative', ['v3-E']],
  ['NM-0010.01', 'tier-claim', 'tier-claim', 'diagnostic', 'baseline', ['v3-W']],
  ['NM-0010.02', 'local-p25', 'local-claim', 'diagnostic', 'neutral', ['v3-W']],
  ['NM-0010.03', 'hybrid-rate-rank', 'hybrid-claim', 'diagnostic', 'neutral', ['v3-W']],
]

/**
 * Keyed by variant code. These fields are laid over those from the table, so a `name` here
 * replaces the composed one. A key that matches no row is never read and raises no error.
 */
const IMPLEMENTED: Record<string, Partial<LabModelVariant>> = {
  'NM-0001.01': {
    name: '现行档位模型（生产 static）',
    file: 'src/vocab/tiers/scoreEstimator',
    factory: 'estimateTierSize',
    aliases: ['现行档位', 'tier'],
    notes: '实验室的对照基线。',
  },
  'NM-0009.01': {
    name: '二值边界（v3 E 固定题集）',
    file: 'src/lab/robustBoundary',
    factory: 'estimateRobustBoundary',
    aliases: ['二值边界', 'robust boundary', 'binary boundary'],
    notes: '实验室的主结果；超纲档不分段。',
  },
  'NM-0009.02': {
    name: '二值边界 + 超纲三段率（v3 E 固定题集）',
    file: 'src/vocab/tiers/vocabTierEstimatorV2',
    factory: 'estimateTierSizeV2',
    aliases: ['二值边界+三段率', 'robust boundary seg', 'current-v2'],
    notes: '应用内词汇测试所用的估计器。',
  },
}

/**
 * Has to stand above LAB_MODEL_VARIANTS, whose rows look up their family while the module loads.
 */
const LAB_MODEL_FAMILIES: readonly LabModelFamily[] = FAMILY_ROWS.map(
  ([modelCode, name, kind, status, introduced, description]) => ({
    modelCode,
    name,
    kind,
    status,
    introduced,
    description,
  }),
)

export const LAB_MODEL_VARIANTS: readonly LabModelVariant[] = VARIANT_ROWS.map(
  ([code, variantId, engineId, status, outcome, tracks]) => {
    // 'NM-0004.02' starts with 'NM-0004'. This holds as long as no family code is the beginning of
    // another, which the fixed four digits ensure. A row without a family throws on the next line,
    // where undefined is destructured, and then the whole module fails to load.
    const family = LAB_MODEL_FAMILIES.find(({ modelCode }) => code.startsWith(modelCode))!
    const { modelCode, kind } = family
    // NM-0001.02 becomes '档位模型（current-plan）'. NM-0001.01 would be '档位模型（current）', but the spread
    // of IMPLEMENTED comes last and overrides it.
    const name = `${family.name}（${variantId}）`
    return {
      code,
      modelCode,
      variantId,
      name,
      engineId,
      kind,
      status,
      outcome,
      tracks,
      ...IMPLEMENTED[code],
    }
  },
)

function getLabModelVariant(variantId: string): LabModelVariant {
  const variant = LAB_MODEL_VARIANTS.find((variant) => variant.variantId === variantId)
  if (variant) return variant
  // Throwing keeps a result from being labelled with a missing code. The message asks for an NM
  // code to be assigned in this module before the variant is scored.
  throw new Error(
    `未注册的实验模型变体: ${variantId}。请在 src/utils/vocabModelRegistry 中分配 NM 编号后再跑分。`,
  )
}

/**
 * 'shape-gate' gives 'NM-0004.02'; an id without a row throws.
 */
export function labVariantCode(variantId: string): string {
  return getLabModelVariant(variantId).code
}
