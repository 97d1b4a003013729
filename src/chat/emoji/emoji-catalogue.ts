/**
 * Supplies the fixed emoji data: nine categories, a short popular list, and search stems for
 * single emoji. The lists are written as spaced text and split by `emojiList` once, when the
 * module loads, so readers get plain arrays. Stems exist on two levels: those of a section speak
 * for all its items, while `EMOJI_KEYWORDS` speaks for one emoji. Its keys are compared as exact
 * strings, so a key must be spelt just as the emoji is in the lists.
 */
export interface EmojiSection {
  /**
   * The grid keeps tabs and sections under this id, builds element ids from it and matches the two
   * by it, so it must be unique among the sections drawn together and contain no spaces.
   */
  id: string;
  /**
   * Serves as the visible heading, the tab's tooltip and the accessible name of the list of emoji.
   */
  title: string;
  /** The emoji on the section's tab. */
  icon: string;
  /** Word stems, in Russian and English. */
  keywords: readonly string[];
  /**
   * Each entry becomes one button, and its exact spelling is what a pick reports.
   */
  items: readonly string[];
}

/** Reactions are compared by code points, so each emoji is spelt one way only, variation selector included. */
function emojiList(text: string): string[] {
  // The template texts begin and end with a line break, which without the trim would yield an
  // empty string at each end. Any run of spaces and line breaks counts as one separator, so rows
  // can be wrapped and indented freely. A blank text would still give one empty entry, so a list
  // needs at least one emoji.
  return text.trim().split(/\s+/);
}

/**
 * These twelve also stand in their own categories, so the same emoji can occur in more than one
 * list.
 */
export const POPULAR_EMOJI = emojiList("👍 ❤️ 😂 😊 🔥 😍 🙏 👏 🥰 😁 ✨ 🎉");

/**
 * Keywords are stems so that one entry covers several forms: "улыб" begins both "улыбка" and
 * "улыбаться". No category uses the id "recent", which is the grid's initial active tab.
 */
export const EMOJI_CATEGORIES: readonly EmojiSection[] = [
  {
    id: "smileys",
    title: "Смайлы",
    icon: "😀",
    keywords: ["smile", "face", "emotion", "улыб", "смех", "радост", "грусть", "зл"],
    items: emojiList(`
      😀 😃 😄 😁 😆 😅 😂 🤣 😊 😇 🙂 🙃 😉 😌 😍 🥰 😘 😗 😙 😚 😋 😛 😝 😜
      🤪 🤨 🧐 🤓 😎 🤩 🥳 😏 😒 😞 😔 😟 😕 🙁 😣 😖 😫 😩 🥺 😢 😭 😤 😠 😡
      🤬 🤯 😳 🥵 🥶 😱 😨 😰 😥 😓 🤗 🤔 🤭 🤫 🤥 😶 😐 😑 😬 🙄 😯 😦 😧 😮
      😲 🥱 😴 🤤 😪 😵 🤐 🤢 🤮 🤧 😷 🤒 🤕 🥴
    `),
  },
  {
    id: "people",
    title: "Люди и жесты",
    icon: "🧑",
    keywords: ["people", "hand", "gesture", "человек", "рука", "жест", "лайк"],
    items: emojiList(`
      👋 🤚 🖐️ ✋ 🖖 👌 🤏 ✌️ 🤞 🤟 🤘 🤙 👈 👉 👆 👇 ☝️ 👍 👎 ✊ 👊 🤛 🤜 👏
      🙌 👐 🤲 🤝 🙏 ✍️ 💅 🤳 💪 🦵 🦶 👂 👃 🧠 👀 👅 👄 🙋 🙆 🙅 💁 🙇 🤦 🤷
      🧑
    `),
  },
  {
    id: "nature",
    title: "Животные и природа",
    icon: "🐻",
    keywords: ["animal", "nature", "pet", "живот", "природ", "цвет"],
    items: emojiList(`
      🐶 🐱 🐭 🐹 🐰 🦊 🐻 🐼 🐨 🐯 🦁 🐮 🐷 🐸 🐵 🙈 🙉 🙊 🐔 🐧 🐦 🐤 🦆 🦅
      🦉 🦇 🐺 🐗 🐴 🦄 🐝 🐛 🦋 🐌 🐞 🐢 🐍 🐙 🦀 🐠 🐬 🐳 🦈 🐊 🐘 🦒 🦔 🐾
      🌵 🎄 🌲 🌳 🌴 🌱 🌿 🍀 🍁 🍂 🍄 💐 🌷 🌹 🌺 🌸 🌼 🌻 🌾
    `),
  },
  {
    id: "food",
    title: "Еда и напитки",
    icon: "🍔",
    keywords: ["food", "drink", "еда", "напит", "вкус"],
    items: emojiList(`
      🍎 🍏 🍐 🍊 🍋 🍌 🍉 🍇 🍓 🍈 🍒 🍑 🥭 🍍 🥥 🥝 🍅 🍆 🥑 🥦 🥬 🥒 🌶️ 🌽
      🥕 🧄 🧅 🥔 🥐 🥯 🍞 🥖 🥨 🧀 🥚 🍳 🥞 🧇 🥓 🥩 🍗 🍖 🌭 🍔 🍟 🍕 🥪 🥙
      🌮 🌯 🥗 🥘 🍝 🍜 🍲 🍛 🍣 🍱 🥟 🍤 🍙 🍚 🍧 🍨 🍦 🥧 🧁 🍰 🎂 🍮 🍭 🍬
      🍫 🍿 🍩 🍪 🥜 🍯 🥛 ☕️ 🍵 🧃 🥤 🍺 🍻 🥂 🍷 🥃 🍹 🍾
    `),
  },
  {
    id: "activity",
    title: "Активность",
    icon: "⚽️",
    keywords: ["sport", "game", "music", "спорт", "игр", "музык"],
    items: emojiList(`
      ⚽️ 🏀 🏈 ⚾️ 🎾 🏐 🏉 🥏 🎱 🏓 🏸 🏒 🏑 🏏 🥅 ⛳️ 🏹 🎣 🥊 🥋 🛹 🛷 ⛸️ 🥌
      🎿 🏂 🏋️ 🤸 🧘 🏄 🏊 🚴 🏆 🥇 🥈 🥉 🏅 🎫 🎪 🎭 🎨 🎬 🎤 🎧 🎼 🎹 🥁 🎷
      🎺 🎸 🎻 🎲 ♟️ 🎯 🎳 🎮 🧩 🎈 🎁 🎊 🎉
    `),
  },
  {
    id: "travel",
    title: "Путешествия",
    icon: "✈️",
    keywords: ["travel", "transport", "город", "машин", "путеш"],
    items: emojiList(`
      🚗 🚕 🚙 🚌 🚎 🏎️ 🚓 🚑 🚒 🚐 🚚 🚛 🚜 🛴 🚲 🛵 🏍️ 🚋 🚄 🚂 🚆 🚇 ✈️ 🛫
      🛬 🚀 🛸 🚁 🛶 ⛵️ 🚤 🚢 ⚓️ ⛽️ 🚦 🗺️ 🗽 🗼 🏰 🏟️ 🎡 🎢 ⛲️ 🏖️ 🏝️ 🌋 🏔️ ⛺️
      🏠 🏡 🏭 🏢 🏥 🏦 🏨 🏫 🏛️ ⛪️ 🌅 🌃 🌍
    `),
  },
  {
    id: "objects",
    title: "Объекты",
    icon: "💡",
    keywords: ["object", "tech", "предмет", "вещ"],
    items: emojiList(`
      ⌚️ 📱 💻 ⌨️ 🖥️ 🖨️ 🖱️ 💾 💿 📷 🎥 📞 ☎️ 📺 📻 🎙️ 🧭 ⏰ ⏳ 📡 🔋 🔌 💡 🔦
      🕯️ 💸 💵 💰 💳 💎 ⚖️ 🧰 🔧 🔨 ⚙️ 🧲 🔭 🔬 💊 💉 🌡️ 🧹 🧺 🧼 🛁 🔑 🚪 🛋️
      🛏️ 🧸 🛒 ✉️ 📦 📄 📊 📈 📉 📅 🗑️ 📋 📁 📰 📚 📖 🔗 📎 📏 📌 ✂️ 🖊️ 📝 ✏️
      🔍 🔒
    `),
  },
  {
    id: "symbols",
    title: "Символы",
    icon: "❤️",
    keywords: ["symbol", "heart", "star", "символ", "сердц", "зв"],
    items: emojiList(`
      ❤️ 🧡 💛 💚 💙 💜 🖤 🤍 🤎 💔 ❣️ 💕 💞 💓 💗 💖 💘 💝 💯 💢 💥 💤 💬 💭
      🔥 ✅ ☑️ ✔️ ❌ ⭕️ ⛔️ 🚫 ⚠️ ❗️ ❓ ‼️ ⁉️ ➕ ➖ ♾️ ♻️ ☮️ ☯️ 🆗 🆕 🆘 ⬆️ ⬇️
      ⬅️ ➡️ 🔔 🎵 🔴 🟠 🟡 🟢 🔵 🟣 ⚫️ ⚪️ 🟤 ☀️ 🌙 🌈 ❄️ 💧 ⚡️ ⭐️ 🌟 💫 ✨
    `),
  },
  {
    id: "flags",
    title: "Флаги",
    icon: "🏳️",
    keywords: ["flag", "country", "флаг", "страна"],
    items: emojiList(`
      🇷🇺 🇺🇸 🇬🇧 🇫🇷 🇩🇪 🇮🇹 🇪🇸 🇵🇹 🇳🇱 🇵🇱 🇨🇿 🇫🇮 🇸🇪 🇳🇴 🇨🇭 🇺🇦 🇧🇾 🇰🇿 🇺🇿 🇦🇲 🇬🇪 🇦🇿 🇹🇷 🇮🇱
      🇦🇪 🇮🇳 🇨🇳 🇯🇵 🇰🇷 🇨🇦 🇧🇷
    `),
  },
];

/** Stems that find one emoji rather than its whole section. */
export const EMOJI_KEYWORDS: ReadonlyMap<string, readonly string[]> = new Map([
  ["😀", ["smile", "grin", "улыб"]],
  ["😂", ["lol", "laugh", "смех"]],
  ["🤣", ["lol", "laugh", "смех"]],
  ["😍", ["love", "heart", "любов", "влюб"]],
  ["🥰", ["love", "heart", "любов"]],
  ["😭", ["cry", "sad", "слез", "плак"]],
  ["😢", ["cry", "sad", "слез"]],
  ["😡", ["angry", "зл", "гнев"]],
  ["🤬", ["angry", "зл"]],
  ["👍", ["thumb", "like", "лайк", "ок"]],
  ["👎", ["thumb", "dislike", "диз", "не"]],
  ["🙏", ["pray", "please", "спасиб", "мол"]],
  ["🔥", ["fire", "hot", "огонь"]],
  ["💯", ["100", "сто"]],
  ["🎉", ["party", "празд", "celebrate"]],
  ["❤️", ["heart", "love", "сердц"]],
  ["💔", ["heart", "broken", "разбит"]],
  ["⚽️", ["sport", "soccer", "футбол"]],
  ["🏠", ["home", "дом"]],
  ["☀️", ["sun", "солнец", "день"]],
  ["🌙", ["moon", "луна", "ноч"]],
]);
