// Everyday Korean nouns that can be pictured, each with the English word that stock libraries know it by. Words that
// mostly mean something else when they are spoken (말, 눈, 배, 밤, 일) are left out.

const THEMES = {
  people:
    '아기 baby,아이 child,어린이 children,학생 student,선생님 teacher,엄마 mother,어머니 mother,아빠 father,아버지 father,부모님 parents,할머니 grandmother,할아버지 grandfather,가족 family,친구 friends,부부 married couple,' +
    '커플 couple,노인 elderly person,청년 young adult,남자 man,여자 woman,직장인 office worker,사장 business owner,의사 doctor,간호사 nurse,환자 patient,경찰 police,소방관 firefighter,군인 soldier,농부 farmer,요리사 chef,' +
    '가수 singer,배우 actor,변호사 lawyer,과학자 scientist,개발자 programmer,손님 customer,고객 customer,관객 audience,면접관 interviewer,목사 pastor',
  body: '얼굴 face,손 hand,발 foot,머리카락 hair,피부 skin,치아 teeth,심장 heart,뇌 brain,근육 muscle,허리 lower back,어깨 shoulder,무릎 knee,미소 smile,눈물 tears,잠 sleep,수면 sleep,약 medicine,주사 injection,감기 flu,다이어트 diet',
  animals:
    '강아지 puppy,고양이 cat,토끼 rabbit,호랑이 tiger,사자 lion,코끼리 elephant,기린 giraffe,원숭이 monkey,곰 bear,여우 fox,늑대 wolf,사슴 deer,돼지 pig,닭 chicken,오리 duck,독수리 eagle,비둘기 dove,펭귄 penguin,' +
    '물고기 fish,고래 whale,돌고래 dolphin,상어 shark,거북이 turtle,개구리 frog,뱀 snake,나비 butterfly,꿀벌 bee,개미 ant,다람쥐 squirrel,공룡 dinosaur,판다 panda,동물 animals',
  food:
    '밥 rice,빵 bread,라면 ramen,국수 noodles,김치 kimchi,김밥 gimbap,비빔밥 bibimbap,떡볶이 tteokbokki,만두 dumplings,찌개 stew,고기 meat,삼겹살 pork belly,스테이크 steak,치킨 fried chicken,피자 pizza,햄버거 hamburger,' +
    '파스타 pasta,초밥 sushi,샐러드 salad,샌드위치 sandwich,계란 egg,달걀 egg,치즈 cheese,우유 milk,두부 tofu,새우 shrimp,케이크 cake,과자 snack,초콜릿 chocolate,아이스크림 ice cream,사과 apple,바나나 banana,딸기 strawberry,' +
    '포도 grapes,수박 watermelon,오렌지 orange,귤 tangerine,레몬 lemon,복숭아 peach,토마토 tomato,감자 potato,고구마 sweet potato,당근 carrot,양파 onion,마늘 garlic,고추 chili pepper,버섯 mushroom,옥수수 corn,과일 fruit,' +
    '채소 vegetables,야채 vegetables,소금 salt,설탕 sugar,꿀 honey,물 water,커피 coffee,녹차 green tea,주스 juice,맥주 beer,와인 wine,술 alcohol,음식 food,요리 cooking,도시락 lunch box',
  nature:
    '바다 sea,해변 beach,파도 wave,산 mountain,강 river,호수 lake,폭포 waterfall,숲 forest,나무 tree,꽃 flower,장미 rose,벚꽃 cherry blossom,단풍 autumn leaves,잔디 grass,씨앗 seed,사막 desert,섬 island,바위 rock,모래 sand,' +
    '하늘 sky,구름 clouds,태양 sun,햇빛 sunlight,노을 sunset,일출 sunrise,별 stars,보름달 full moon,우주 space,지구 earth,비 rain,바람 wind,태풍 typhoon,번개 lightning,무지개 rainbow,안개 fog,얼음 ice,불 fire,눈사람 snowman,' +
    '봄 spring,여름 summer,가을 autumn,겨울 winter,아침 morning,새벽 dawn,야경 night view,자연 nature',
  places:
    '집 house,아파트 apartment,방 room,거실 living room,주방 kitchen,부엌 kitchen,침실 bedroom,화장실 bathroom,정원 garden,학교 school,교실 classroom,대학 university,도서관 library,회사 office,사무실 office,공장 factory,' +
    '병원 hospital,약국 pharmacy,은행 bank,시장 market,마트 supermarket,편의점 convenience store,가게 shop,식당 restaurant,카페 cafe,호텔 hotel,공원 park,놀이터 playground,영화관 cinema,박물관 museum,교회 church,' +
    '공항 airport,항구 harbor,도시 city,시골 countryside,마을 village,농장 farm,도로 road,길 road,골목 alley,건물 building,계단 stairs,창문 window,문 door,무대 stage,헬스장 gym,수영장 swimming pool,서울 seoul,제주도 jeju island,한옥 hanok',
  travel:
    '자동차 car,버스 bus,택시 taxi,지하철 subway,기차 train,비행기 airplane,자전거 bicycle,오토바이 motorcycle,트럭 truck,로켓 rocket,신호등 traffic light,운전 driving,여행 travel,여권 passport,지도 map,캠핑 camping,텐트 tent,휴가 vacation',
  things:
    '책 book,공책 notebook,노트 notebook,연필 pencil,볼펜 pen,종이 paper,편지 letter,신문 newspaper,달력 calendar,시계 clock,책상 desk,의자 chair,침대 bed,소파 sofa,베개 pillow,거울 mirror,조명 lamp,촛불 candle,열쇠 key,' +
    '우산 umbrella,가방 bag,지갑 wallet,안경 glasses,모자 hat,옷 clothes,정장 suit,청바지 jeans,신발 shoes,운동화 sneakers,반지 ring,화장품 cosmetics,향수 perfume,비누 soap,칫솔 toothbrush,수건 towel,컵 cup,그릇 bowl,' +
    '냄비 pot,프라이팬 frying pan,젓가락 chopsticks,냉장고 refrigerator,세탁기 washing machine,에어컨 air conditioner,청소기 vacuum cleaner,쓰레기 trash,상자 box,택배 parcel,선물 gift,풍선 balloons,인형 doll,장난감 toys,성경 bible,십자가 cross',
  devices:
    '컴퓨터 computer,노트북 laptop,키보드 keyboard,마우스 computer mouse,모니터 monitor,휴대폰 smartphone,핸드폰 smartphone,스마트폰 smartphone,전화 phone call,카메라 camera,마이크 microphone,이어폰 earphones,헤드폰 headphones,' +
    '텔레비전 television,배터리 battery,충전기 charger,로봇 robot,드론 drone,반도체 semiconductor,인공지능 artificial intelligence,메일 email',
  work:
    '돈 money,동전 coins,현금 cash,카드 credit card,월급 salary,연봉 salary,저축 savings,주식 stock market,투자 investment,부동산 real estate,세금 tax,그래프 chart,계약 contract,서류 documents,이력서 resume,면접 job interview,' +
    '회의 meeting,발표 presentation,악수 handshake,출근 commute,공부 studying,시험 exam,졸업 graduation,목록 checklist,쇼핑 shopping,배달 delivery,청소 cleaning,빨래 laundry',
  leisure:
    '운동 workout,달리기 running,산책 walking,등산 hiking,수영 swimming,요가 yoga,명상 meditation,축구 soccer,야구 baseball,농구 basketball,테니스 tennis,골프 golf,스키 skiing,낚시 fishing,춤 dancing,음악 music,피아노 piano,' +
    '바이올린 violin,드럼 drums,공연 concert,영화 movie,게임 video game,독서 reading,그림 painting,생일 birthday,결혼 wedding,파티 party,크리스마스 christmas,불꽃놀이 fireworks,트로피 trophy,기도 prayer',
};

export const PICTURE_WORDS: ReadonlyMap<string, string> = new Map(
  Object.values(THEMES)
    .flatMap((theme) => theme.split(','))
    .map((entry) => [entry.slice(0, entry.indexOf(' ')), entry.slice(entry.indexOf(' ') + 1)]),
);
