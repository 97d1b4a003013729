/*
 * Fills a gateway with a small demo world: six users, their contacts, direct chats, a group and a
 * board. `seedDemo` drives it: it creates the users first, since everything else refers to them,
 * then links them, seeds the chats, and returns the users together with the group and the board.
 * Message times are counted back in minutes from the moment of seeding, so the demo looks recent
 * whenever it is made.
 */
import type { User } from "../data/records";
import type { Seeder } from "./seeder";

/**
 * The ids are fixed, so they are the same in every seeding, and are written in the hyphenated
 * groups under which `findUser` looks users up.
 */
export const DEMO_PEOPLE = {
  anna: { id: "100-200-301", handle: "@anna", name: "Анна Соколова", bio: "Рисую интерфейсы, по выходным хожу в горы" },
  boris: { id: "100-200-302", handle: "@boris", name: "Борис Орлов", bio: "Фотограф", status: "Разбираю снимки" },
  vera: { id: "100-200-303", handle: "@vera", name: "Вера Лебедева", bio: "Редактор и заядлый читатель" },
  gleb: { id: "100-200-304", handle: "@gleb", name: "Глеб Морозов", status: "В отпуске до понедельника" },
  daria: { id: "100-200-305", handle: "@daria", name: "Дарья Волкова" },
  egor: { id: "100-200-306", handle: "@egor", name: "Егор Зимин" },
};

/**
 * Derived from the keys above: a person added there must also be created in `seedDemo`, or its
 * calls no longer type-check.
 */
type People = Record<keyof typeof DEMO_PEOPLE, User>;

const HOUR_MINUTES = 60;
const DAY_MINUTES = 24 * HOUR_MINUTES;
const LONG_CHAT_DAYS = 90;

/**
 * In seconds, as `Message.ts` expects: `ago(52)` lies 3120 seconds back. It returns an object so
 * that it can be passed as the options or spread into them.
 */
const ago = (minutes: number) => ({ ts: Date.now() / 1000 - minutes * 60 });

/** Short exchanges in which the two sides take turns. */
const SMALL_TALK = [
  ["Доброе утро! Как продвигается глава?", "Медленно, но верно", "Пришлёшь почитать?", "Вечером, когда вычитаю"],
  ["Пообедаем вместе?", "Давай, в час у входа", "Договорились 👌"],
  [
    "Дочитала книгу, которую ты советовала",
    "И как тебе финал?",
    "Неожиданный. До сих пор о нём думаю",
    "Я же говорила!",
  ],
  ["Посмотри, пожалуйста, новый макет обложки", "Шрифт отличный, а фон я бы сделала светлее", "Попробую, спасибо"],
  ["Ты сегодня в офисе?", "Нет, работаю из дома", "Тогда созвонимся после трёх", "Хорошо, буду на связи"],
  ["В субботу открывается выставка графики. Идём?", "С удовольствием! Во сколько?", "К двенадцати, билеты возьму"],
  ["Какой сегодня закат!", "Вижу из окна 🌇"],
];

function seedLongChat(seed: Seeder, { anna, vera }: People): void {
  // Counts down from the oldest day, so the messages are seeded in the order of their times.
  for (let day = LONG_CHAT_DAYS; day > 0; day--) {
    for (const round of [0, 1]) {
      // Picks two neighbouring exchanges a day and moves on by three the next: day 90 takes 4 and
      // 5, day 89 takes 1 and 2. As 3 and 7 share no divisor, all seven get their turn.
      const lines = SMALL_TALK[(day * 3 + round) % SMALL_TALK.length] ?? [];
      lines.forEach((text, turn) => {
        const [from, to] = turn % 2 === 0 ? [anna, vera] : [vera, anna];
        // The second round comes three hours after the first, and lines are two minutes apart: on
        // day 1, the fourth line of round 1 is 1440 - 180 - 6 = 1254 minutes old.
        seed.message(from, to, text, ago(day * DAY_MINUTES - round * 3 * HOUR_MINUTES - turn * 2));
      });
    }
  }
}

async function seedDirectChats(seed: Seeder, { anna, boris, gleb, daria }: People): Promise<void> {
  seed.message(anna, gleb, "Глеб, одолжишь палатку на выходные?", ago(3 * DAY_MINUTES));
  seed.message(gleb, anna, "Конечно. Заезжай в четверг после семи", ago(3 * DAY_MINUTES - 12));

  seed.message(boris, anna, "Привет! Наконец разобрал снимки с перевала", ago(DAY_MINUTES + 20));
  seed.message(anna, boris, "Ура! Показывай скорее", ago(DAY_MINUTES + 18));
  // The three pictures share one time and are awaited one by one, which keeps their order: Anna's
  // answer speaks of the first. They also differ in shape: the second is upright, the third
  // square.
  await seed.picture(boris, anna, { ...ago(DAY_MINUTES + 15), name: "Перевал.jpg" });
  await seed.picture(boris, anna, { ...ago(DAY_MINUTES + 15), name: "Долина.jpg", width: 853, height: 1280 });
  await seed.picture(boris, anna, { ...ago(DAY_MINUTES + 15), name: "Закат.jpg", width: 1100, height: 1100 });
  seed.message(anna, boris, "Какая красота! Первую поставлю на заставку", {
    ...ago(DAY_MINUTES + 9),
    reactions: [[boris, "❤️"]],
  });
  const question = seed.message(boris, anna, "В субботу выезжаем в семь. Успеешь собраться?", ago(52));
  seed.message(anna, boris, "Успею, рюкзак уже у двери 🎒", { ...ago(47), replyTo: question });
  seed.message(boris, anna, "Отлично. Маршрут здесь: https://tolvira.example/routes/lake", ago(45));

  seed.message(anna, daria, "Даша, получилось записаться на курс?", ago(4 * HOUR_MINUTES));
  // A read mark covers everything up to one id, so the unread messages have to be the last of
  // their chat.
  seed.message(daria, anna, "Да, начинаем со вторника!", { ...ago(9), unread: true });
  seed.message(daria, anna, "Расскажу всё при встрече 🙂", { ...ago(8), unread: true });
}

async function seedGroup(seed: Seeder, { anna, boris, vera, gleb, daria }: People) {
  const group = seed.group("Поход на озеро", [anna, boris, vera, gleb, daria], {
    description: "Собираемся на два дня к горному озеру",
    rules: "Снаряжение отмечаем в общем списке. Опаздывающих ждём десять минут.",
  });
  seed.message(anna, group, "Всем привет! Здесь обсуждаем субботний поход", ago(2 * DAY_MINUTES));
  seed.message(gleb, group, "Беру котелок, горелку и запасной тент", ago(2 * DAY_MINUTES - 6));
  await seed.file(vera, group, {
    ...ago(5 * HOUR_MINUTES),
    name: "Список снаряжения.txt",
    mime: "text/plain",
    bytes: "Палатка\nСпальник\nКоврик\nФонарь\nАптечка\nДождевик\n",
    text: "Проверьте, ничего ли не забыла",
  });
  await seed.picture(boris, group, {
    ...ago(3 * HOUR_MINUTES),
    text: "Вот такой вид будет со стоянки",
    reactions: [
      [anna, "🔥"],
      [vera, "🔥"],
      [daria, "😍"],
    ],
  });
  // Kept in a variable because Boris's answer below refers to it; unread messages again close the
  // chat.
  const question = seed.message(daria, group, "А что с погодой?", { ...ago(26), unread: true });
  seed.message(boris, group, "Обещают солнце и +18", { ...ago(24), unread: true, replyTo: question });
  // The mention matches Anna's handle in `DEMO_PEOPLE`; change both together.
  seed.message(vera, group, "@anna, захвати, пожалуйста, карту", { ...ago(21), unread: true });
  return group;
}

async function seedBoard(seed: Seeder, { anna, boris, vera, gleb, daria }: People) {
  const board = seed.board("Клуб путешественников", [anna, boris, vera, gleb, daria], {
    handle: "@travel",
    description: "Новости клуба, маршруты и расписание встреч",
  });
  const welcome = "# Добро пожаловать!\nЗдесь выходят новости клуба.\n\n> Лучший маршрут тот, что пройден вместе.";
  const season = [
    "# Новый сезон",
    "##+ Добавлено\n- Маршрут к горному озеру\n- Прокат палаток для новичков",
    "##^ Улучшено\n- Обновили разметку на северной тропе",
    "##! Исправлено\n- Починили мост через ручей",
  ];
  // `postRefusal` lets only the owner of a board post there, so all its posts come from one
  // person.
  seed.message(anna, board, welcome, ago(6 * DAY_MINUTES));
  await seed.picture(anna, board, { ...ago(4 * DAY_MINUTES), text: "Снимок недели: рассвет над хребтом" });
  seed.message(anna, board, season.join("\n\n"), { ...ago(7 * HOUR_MINUTES), reactions: [[gleb, "👍"]] });
  return board;
}

/** A small circle of friends around Anna. Egor is not in it yet: he waits for her answer. */
export async function seedDemo(seed: Seeder) {
  // Splits off the name, which the seeder takes as its own argument; the rest of the entry is the
  // profile.
  const enrol = ({ name, ...profile }: (typeof DEMO_PEOPLE)[keyof People]) => seed.user(name, profile);
  const anna = enrol(DEMO_PEOPLE.anna);
  const boris = enrol(DEMO_PEOPLE.boris);
  const vera = enrol(DEMO_PEOPLE.vera);
  const gleb = enrol(DEMO_PEOPLE.gleb);
  const daria = enrol(DEMO_PEOPLE.daria);
  const egor = enrol(DEMO_PEOPLE.egor);
  const people = { anna, boris, vera, gleb, daria, egor };

  seed.contacts(anna, boris, vera, gleb, daria);
  seed.contacts(boris, vera, gleb, daria);
  // Only the request is recorded, on the side of the one who must answer; `linkContacts` clears it
  // when the two become contacts.
  anna.requestsFrom.add(egor.id);
  // The order of the list sets the times: Daria was last seen 5 minutes ago, Boris 65, Vera 125
  // and Gleb 185. `ts` is in seconds, hence the factor of 1000.
  [daria, boris, vera, gleb].forEach((person, hours) => {
    person.lastSeenMs = ago(5 + hours * HOUR_MINUTES).ts * 1000;
  });
  await seed.avatar(boris);
  await seed.avatar(gleb);

  seedLongChat(seed, people);
  await seedDirectChats(seed, people);
  // The properties are evaluated in order, so the group is fully seeded before the board is begun.
  return { ...people, group: await seedGroup(seed, people), board: await seedBoard(seed, people) };
}
