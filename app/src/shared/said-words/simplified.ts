/**
 * NAME     simplified: reads traditional Chinese letters as simplified ones
 * PURPOSE  A recogniser writes either script. The words that Moxel understands stand in one.
 * SCOPE    simplified
 * NOTES    It knows the letters of `languages/zh.ts`.
 */

/** Each stands before those that are written in its place. */
const LETTERS = `
  万萬 个個 为為爲 么麼麽 买買 乱亂 什甚 从從 们們 价價 会會 传傳 储儲 儿兒 关関關 内內 写寫 几幾 出齣
  击擊 刚剛 删刪 别別彆 制製 办辦 务務 动動 区區 单單 发發 变變 号號 后後 吗嗎 听聽 启啓啟 哒噠 回迴
  图圖 场場 备備 复復複覆 够夠 头頭 夹夾 学學 对對 尝嘗 尽儘盡 帮幫 干乾幹 应應 开開 当當 录錄 彻徹
  总總 才纔 执執 报報 拨撥 择擇 换換 据據 断斷 时時 显顯 暂暫 权權 条條 来來 极極 标標 样樣 档檔 检檢
  气氣 没沒 洁潔 润潤 滚滾 满滿 点點 烦煩 现現 电電 盖蓋 着著 确確 礼禮 笔筆 签簽 简簡 紧緊 纠糾 约約
  纪紀 终終 经經 结結 给給 绝絕 继繼 续續 缩縮 虑慮 装裝 见見 规規 视視 计計 订訂 认認 讨討 让讓 训訓
  议議 讯訊 记記 讲講 许許 论論 设設 访訪 诉訴 译譯 试試 话話 该該 语語 误誤 说說説 请請 读讀 课課 谁誰
  谈談 谢謝 购購 贴貼 贵貴 资資 赶趕 转轉 软軟 载載 较較 输輸 边邊 过過 运運 还還 这這 进進 适適 选選
  邮郵 采採 释釋 里裏裡 钟鐘 钮鈕 钱錢 错錯 长長 门門 闭閉 问問 间間 静靜 面麵 项項 预預 频頻 题題 风風
  马馬 骤驟 麦麥 系係 处處 丢丟`;

const SIMPLIFIED: ReadonlyMap<string, string> = new Map(
  LETTERS.trim()
    .split(/\s+/)
    .flatMap(([to = "", ...letters]) => letters.map((letter) => [letter, to] as const)),
);

export const simplified = (text: string): string =>
  text.replace(/\p{Script=Han}/gu, (letter) => SIMPLIFIED.get(letter) ?? letter);
