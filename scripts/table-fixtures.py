#!/usr/bin/python3
"""Makes the lists under app/formats/fixtures that the table readers are tested with, by programs that others wrote.

Needs Debian's python3-openpyxl, python3-xlsxwriter and libreoffice-calc. The files are kept, so tests need none of them.
"""

import datetime
import pathlib
import shutil
import subprocess
import tempfile

import openpyxl
import xlsxwriter

FOLDER = pathlib.Path(__file__).parent.parent / "app/formats/fixtures"
HEAD = ["Item", "Qty", "Asset", "Price", "Bought", "Insured", "Note", "Total"]
DAY = datetime.date(2024, 3, 1)
NOTE = "Ärger mit <Akku> & „Licht“\nzweimal"
ROWS = [
    ["Camera A7", 2, 123, 1499.5, DAY, True, NOTE, "=B2*D2"],
    ["Tripod", 0.1 + 0.2, 1234567, None, None, False, "=1", "=1/0"],
]


def with_openpyxl(path):
    book = openpyxl.Workbook()
    sheet = book.active
    sheet.title = "Kit"
    sheet.append(HEAD)
    for row in ROWS:
        sheet.append(row)
    sheet["G3"].data_type = "s"  # the text "=1", not a formula
    for cell in sheet["C"][1:]:
        cell.number_format = "000000"
    for cell in sheet["D"][1:]:
        cell.number_format = "#,##0.00 €"
    sheet["A9"] = "After a gap"
    book.create_sheet("Empty")
    old = book.create_sheet("Old")
    old.append(["Gone"])
    old.sheet_state = "hidden"
    book.save(path)


def with_xlsxwriter(path):
    """The same, in the date system that older Macs count in, with text in the cells instead of a shared list."""
    book = xlsxwriter.Workbook(path, {"date_1904": True, "constant_memory": True})
    sheet = book.add_worksheet("Kit")
    code = book.add_format({"num_format": "000000"})
    money = book.add_format({"num_format": "#,##0.00 €"})
    day = book.add_format({"num_format": "dd/mm/yyyy"})
    sheet.write_row(0, 0, HEAD)
    for n, (item, qty, asset, price, bought, insured, note, total) in enumerate(ROWS, 1):
        sheet.write_row(n, 0, [item, qty])
        sheet.write_number(n, 2, asset, code)
        if price:
            sheet.write_number(n, 3, price, money)
            sheet.write_datetime(n, 4, bought, day)
        sheet.write_boolean(n, 5, insured)
        sheet.write_string(n, 6, note)
        sheet.write_formula(n, 7, total, None, 2999 if price else "#DIV/0!")
    sheet.write_string(8, 0, "After a gap")
    book.add_worksheet("Empty")
    old = book.add_worksheet("Old")
    old.write_string(0, 0, "Gone")
    old.hide()
    book.close()


def convert(source, target, form, folder):
    """Lets LibreOffice open a file and save it in another form."""
    command = ["soffice", f"-env:UserInstallation=file://{folder}/profile", "--headless", "--convert-to", form]
    subprocess.run([*command, "--outdir", folder / "out", source], check=True, stdout=subprocess.DEVNULL)
    shutil.move(folder / "out" / f"{source.stem}.{form.split(':')[0]}", target)


with tempfile.TemporaryDirectory() as name:
    temporary = pathlib.Path(name)
    with_openpyxl(FOLDER / "kit-openpyxl.xlsx")
    with_xlsxwriter(FOLDER / "kit-xlsxwriter.xlsx")
    book = FOLDER / "kit-openpyxl.xlsx"
    convert(book, FOLDER / "kit-libreoffice.xlsx", "xlsx:Calc MS Excel 2007 XML", temporary)
    # Comma, quotes, and the number of the encoding.
    for label, encoding in {"utf8": 76, "utf16": 65535, "1252": 1}.items():
        form = f"csv:Text - txt - csv (StarCalc):{'59' if label == '1252' else '44'},34,{encoding},1"
        convert(book, FOLDER / f"kit-{label}.csv", form, temporary)
